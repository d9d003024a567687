import { randomUUID } from 'node:crypto';
import { extname } from 'node:path';
import type { MediaAssetRecord } from '../../../shared/records';
import { mapMediaAsset } from '../rows/mappers';
import type { WorkspaceDatabase } from '../workspaceDatabase';

const MIME_TYPES: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
};

export const IMAGE_EXTENSIONS = Object.keys(MIME_TYPES);

/** The media type of a file by its name; null for what is no image. */
export const imageType = (filePath: string): string | null =>
  MIME_TYPES[extname(filePath).toLowerCase()] ?? null;

export function getMediaAsset(ws: WorkspaceDatabase, id: string): MediaAssetRecord | null {
  const row = ws.database.first('SELECT * FROM media_assets WHERE id = :id', { ':id': id });
  return row && mapMediaAsset(row);
}

/** Lists a file among the project's media, once. */
export function registerMediaAsset(
  ws: WorkspaceDatabase,
  asset: { projectId: string; title: string; filePath: string },
): void {
  const isKnown = ws.database.number(
    'SELECT count(*) FROM media_assets WHERE project_id = :projectId AND file_path = :path',
    { ':projectId': asset.projectId, ':path': asset.filePath },
  );
  if (isKnown) return;
  ws.database.run(
    `INSERT INTO media_assets (id, project_id, title, file_path, mime_type, created_at, updated_at)
     VALUES (:id, :projectId, :title, :path, :type, :now, :now)`,
    {
      ':id': randomUUID(),
      ':projectId': asset.projectId,
      ':title': asset.title,
      ':path': asset.filePath,
      ':type': imageType(asset.filePath),
      ':now': new Date().toISOString(),
    },
  );
}
