import { randomUUID } from 'node:crypto';
import { imageType } from '../../../shared/library/imageFiles';
import type { MediaAssetRecord } from '../../../shared/records';
import { mapMediaAsset } from '../rows/mappers';
import type { WorkspaceDatabase } from '../workspaceDatabase';

/** The name prefix of the temporary folder in the workspace that files are copied to before they are imported. */
export const MEDIA_STAGING_PREFIX = '.media-import-';

interface NewAsset {
  projectId: string;
  title: string;
  filePath: string;
}

export function getMediaAsset(ws: WorkspaceDatabase, id: string): MediaAssetRecord | null {
  const row = ws.database.first('SELECT * FROM media_assets WHERE id = :id', { ':id': id });
  return row && mapMediaAsset(row);
}

export function getMediaAssetById(ws: WorkspaceDatabase, id: string): MediaAssetRecord {
  const asset = getMediaAsset(ws, id);
  if (!asset) throw new Error(`Media asset not found: ${id}`);
  return asset;
}

export function getMediaAssetByFilePath(
  ws: WorkspaceDatabase,
  projectId: string,
  filePath: string,
): MediaAssetRecord | null {
  const row = ws.database.first(
    'SELECT * FROM media_assets WHERE project_id = :projectId AND file_path = :path',
    { ':projectId': projectId, ':path': filePath },
  );
  return row && mapMediaAsset(row);
}

/** Adds a file to the project's media library, unless it is already there. The caller has to call `persist`. */
export const registerMediaAsset = (
  ws: WorkspaceDatabase,
  asset: NewAsset,
  id: string = randomUUID(),
): MediaAssetRecord =>
  getMediaAssetByFilePath(ws, asset.projectId, asset.filePath) ?? writeMediaAsset(ws, id, asset);

export function writeMediaAsset(
  ws: WorkspaceDatabase,
  id: string,
  { projectId, title, filePath }: NewAsset,
  now = new Date().toISOString(),
): MediaAssetRecord {
  ws.database.run(
    `INSERT INTO media_assets (id, project_id, title, file_path, mime_type, created_at, updated_at)
     VALUES (:id, :projectId, :title, :path, :type, :now, :now)`,
    {
      ':id': id,
      ':projectId': projectId,
      ':title': title,
      ':path': filePath,
      ':type': imageType(filePath),
      ':now': now,
    },
  );
  return getMediaAssetById(ws, id);
}

/** Throws unless `imageId` is null or the id of an image in the project's media library. */
export function validateEntityImage(ws: WorkspaceDatabase, imageId: unknown, projectId: string): void {
  if (imageId === null) return;
  if (typeof imageId !== 'string') throw new Error('Invalid entity image.');
  const asset = getMediaAssetById(ws, imageId);
  if (asset.projectId !== projectId || !asset.mimeType?.startsWith('image/')) {
    throw new Error('Image unavailable in this project.');
  }
}
