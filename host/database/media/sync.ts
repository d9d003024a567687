import { access } from 'node:fs/promises';
import { parse } from 'node:path';
import { extractAuthorImageFilePaths } from '../../../shared/text/authorImage';
import { asString } from '../rows/readers';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { registerMediaAsset } from './assets';
import { ensureManuscriptCoverStored, isPathInsideWorkspace } from './bookCovers';

/** Lists the images that the project's books and texts use among its media. The caller persists. */
export async function writeUsedImages(ws: WorkspaceDatabase, projectId: string): Promise<void> {
  await storeCovers(ws, projectId);
  for (const path of imagesInTexts(ws, projectId)) {
    if (isPathInsideWorkspace(ws, path) && (await exists(path))) {
      registerMediaAsset(ws, { projectId, title: parse(path).name, filePath: path });
    }
  }
}

async function storeCovers(ws: WorkspaceDatabase, projectId: string): Promise<void> {
  const books = ws.database.rows(
    `SELECT id, title, cover_image_path AS cover FROM documents
     WHERE project_id = :projectId AND type = 'manuscript' AND cover_image_path <> ''`,
    { ':projectId': projectId },
  );
  for (const row of books) {
    const book = { id: asString(row.id), projectId, title: asString(row.title) };
    const cover = asString(row.cover);
    // After its folder was moved, every cover of a workspace is missing: the other images must still show.
    const stored = await ensureManuscriptCoverStored(ws, book, cover).catch(() => cover);
    if (stored === cover) continue;
    ws.database.run('UPDATE documents SET cover_image_path = :path, updated_at = :now WHERE id = :id', {
      ':id': book.id,
      ':path': stored,
      ':now': new Date().toISOString(),
    });
  }
}

/** The files shown in texts that are not among the project's media yet. */
function imagesInTexts(ws: WorkspaceDatabase, projectId: string): Set<string> {
  const texts = ws.database.rows(
    `SELECT content FROM documents WHERE project_id = :projectId AND instr(content, 'data-file-path')`,
    { ':projectId': projectId },
  );
  const paths = new Set(texts.flatMap(({ content }) => extractAuthorImageFilePaths(asString(content))));
  const known = ws.database.rows('SELECT file_path FROM media_assets WHERE project_id = :projectId', {
    ':projectId': projectId,
  });
  for (const row of known) paths.delete(asString(row.file_path));
  return paths;
}

const exists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );
