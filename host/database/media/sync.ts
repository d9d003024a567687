import { access } from 'node:fs/promises';
import { parse } from 'node:path';
import { imageType } from '../../../shared/library/imageFiles';
import { extractAuthorImageFilePaths } from '../../../shared/text/authorImage';
import { asString } from '../rows/readers';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { registerMediaAsset } from './assets';
import { isPathInsideWorkspace } from './bookCovers';

/** Adds to a project's media library the workspace's images that its covers and texts use. Call `persist` after it. */
export async function writeUsedImages(ws: WorkspaceDatabase, projectId: string): Promise<void> {
  for (const path of usedImages(ws, projectId)) {
    if (isPathInsideWorkspace(ws, path) && (await exists(path))) {
      const { id, title } = findDeletedImage(ws, projectId, path) ?? { title: parse(path).name };
      registerMediaAsset(ws, { projectId, title, filePath: path }, id);
    }
  }
}

/** The id and title of a deleted image, which a restored text or book may show again. */
function findDeletedImage(ws: WorkspaceDatabase, projectId: string, path: string) {
  const row = ws.database.first(
    `SELECT document_id, document_title FROM activity_events
     WHERE project_id = :projectId AND kind = 'deleted' AND document_type IS NULL AND restored_at IS NULL
       AND json_valid(restore_payload) AND restore_payload ->> '$.image.asset.filePath' = :path
       AND document_id NOT IN (SELECT id FROM media_assets)
     ORDER BY rowid DESC`,
    { ':projectId': projectId, ':path': path },
  );
  return row && { id: asString(row.document_id), title: asString(row.document_title) };
}

/** The files of covers and of images in texts that aren't in the project's media library yet. */
function usedImages(ws: WorkspaceDatabase, projectId: string): Set<string> {
  const project = { ':projectId': projectId };
  const covers = ws.database.rows(
    `SELECT cover_image_path AS path FROM documents
     WHERE project_id = :projectId AND type = 'manuscript' AND cover_image_path <> ''`,
    project,
  );
  const texts = ws.database.rows(
    `SELECT content FROM documents WHERE project_id = :projectId AND instr(content, 'data-file-path')`,
    project,
  );
  const paths = new Set([
    ...covers.map(({ path }) => asString(path)).filter(imageType),
    ...texts.flatMap(({ content }) => extractAuthorImageFilePaths(asString(content))),
  ]);
  const known = ws.database.rows('SELECT file_path FROM media_assets WHERE project_id = :projectId', project);
  for (const row of known) paths.delete(asString(row.file_path));
  return paths;
}

const exists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );
