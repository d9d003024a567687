import { getBookCoverMediaIds, parseSettings } from '../../../shared/books/bookStructure';
import type { MediaAssetDeleteResult, MediaAssetRecord } from '../../../shared/records';
import { stripAuthorImagesFromHtml } from '../../../shared/text/authorImage';
import { countWordsOfHtml } from '../../../shared/text/countWordsOfHtml';
import { getDocumentById } from '../documents/read';
import type { Params } from '../engine';
import { logDocumentActivity } from '../history/activity';
import { insertDocumentRevision } from '../history/revisions';
import { tryGetActiveProject } from '../projects';
import { asString, nullableString } from '../rows/readers';
import { imageColumns } from '../schema/references';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { getMediaAssetById } from './assets';
import { persistAndList } from './list';

/** Takes an image out of the library and out of everything that shows it. Its file stays. */
export async function deleteMediaAsset(
  ws: WorkspaceDatabase,
  { assetId, returnLimit }: { assetId: string; returnLimit?: number },
): Promise<MediaAssetDeleteResult> {
  const asset = getMediaAssetById(ws, assetId);
  const now = new Date().toISOString();
  const strippedDocumentCount = ws.database.savepoint(() => removeAsset(ws, asset, now));
  return { assets: await persistAndList(ws, asset.projectId, returnLimit), strippedDocumentCount };
}

function removeAsset(ws: WorkspaceDatabase, asset: MediaAssetRecord, now: string): number {
  const db = ws.database;
  for (const { table, column } of imageColumns) {
    db.run(`UPDATE ${table} SET ${column} = NULL, updated_at = :now WHERE ${column} = :id`, {
      ':id': asset.id,
      ':now': now,
    });
  }
  db.run('UPDATE documents SET cover_image_path = NULL, updated_at = :now WHERE cover_image_path = :path', {
    ':path': asset.filePath,
    ':now': now,
  });
  const project = { ':projectId': tryGetActiveProject(ws)?.id ?? null };
  removeFromBookCovers(ws, asset, project, now);
  const count = removeFromTexts(ws, asset, project, now);
  db.run('DELETE FROM media_assets WHERE id = :id', { ':id': asset.id });
  return count;
}

function removeFromBookCovers(
  ws: WorkspaceDatabase,
  asset: MediaAssetRecord,
  project: Params,
  now: string,
): void {
  const books = ws.database.rows(
    `SELECT id, layout_settings FROM documents WHERE project_id = :projectId AND type = 'manuscript'`,
    project,
  );
  for (const { id = null, layout_settings } of books) {
    const settings = nullableString(layout_settings);
    const { spine, back } = getBookCoverMediaIds(settings);
    if (spine !== asset.id && back !== asset.id) continue;
    const kept = (cover: string | null) => (cover === asset.id ? null : cover);
    const bookCovers = { spine: kept(spine), back: kept(back) };
    ws.database.run('UPDATE documents SET layout_settings = :settings, updated_at = :now WHERE id = :id', {
      ':id': id,
      ':settings': JSON.stringify({ ...parseSettings(settings), bookCovers }),
      ':now': now,
    });
  }
}

/** Answers how many texts showed the image. Each keeps a version with it: its author wrote a caption there. */
function removeFromTexts(
  ws: WorkspaceDatabase,
  asset: MediaAssetRecord,
  project: Params,
  now: string,
): number {
  const texts = ws.database.rows(
    `SELECT id, content FROM documents WHERE project_id = :projectId
     AND (instr(content, 'data-author-image') OR instr(content, :id) OR instr(content, :path))`,
    { ...project, ':id': asset.id, ':path': asset.filePath },
  );
  let count = 0;
  for (const row of texts) {
    const { html, removedCount } = stripAuthorImagesFromHtml(
      asString(row.content),
      ({ mediaId, filePath }) => mediaId === asset.id || filePath === asset.filePath,
    );
    if (!removedCount) continue;
    count++;
    const id = asString(row.id);
    insertDocumentRevision(ws, getDocumentById(ws, id));
    ws.database.run(
      'UPDATE documents SET content = :html, word_count = :words, updated_at = :now WHERE id = :id',
      { ':id': id, ':html': html, ':words': countWordsOfHtml(html), ':now': now },
    );
    logDocumentActivity(ws, 'edited', getDocumentById(ws, id));
  }
  return count;
}
