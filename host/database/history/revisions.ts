import { randomUUID } from 'node:crypto';
import type { DocumentRecord, DocumentResult, DocumentRevisionRecord } from '../../../shared/records';
import { getDocumentById, withProjectList } from '../documents/read';
import { mapDocumentRevision } from '../rows/mappers';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { logDocumentActivity } from './activity';

const KEPT_REVISIONS = 20; // each autosave of a changed text adds one, so 20 may cover only minutes
// Not sorted by time: if the clock was set back, each new revision would count as the oldest, and be deleted at once.
const NEWEST_FIRST = 'WHERE document_id = :id ORDER BY rowid DESC LIMIT :limit';

/** From this size on, a library drops old revisions. At 960 MB, SQLite refuses to let it grow: nothing could be saved. */
const LARGE_LIBRARY = 800 * 2 ** 20;
const KEPT_IN_LARGE_LIBRARY = 5;

/** Adds a revision with the current state of a document, and deletes the oldest ones. Call this before a change. */
export function insertDocumentRevision(
  ws: WorkspaceDatabase,
  document: DocumentRecord,
  largeSize = LARGE_LIBRARY,
): void {
  makeRoom(ws, largeSize);
  ws.database.run(
    `INSERT INTO document_revisions (id, document_id, project_id, title, content, word_count, created_at)
     VALUES (:id, :documentId, :projectId, :title, :content, :words, :now)`,
    {
      ':id': randomUUID(),
      ':documentId': document.id,
      ':projectId': document.projectId,
      ':title': document.title,
      ':content': document.content,
      ':words': document.wordCount,
      ':now': new Date().toISOString(),
    },
  );
  ws.database.run(
    `DELETE FROM document_revisions WHERE document_id = :id
       AND rowid NOT IN (SELECT rowid FROM document_revisions ${NEWEST_FIRST})`,
    { ':id': document.id, ':limit': KEPT_REVISIONS },
  );
}

/** Deletes some of the oldest revisions in a large library, first those with the most newer ones of the same text. */
function makeRoom({ database }: WorkspaceDatabase, largeSize: number): void {
  const number = (pragma: string) => database.number(`PRAGMA ${pragma}`);
  const size = (number('page_count') - number('freelist_count')) * number('page_size');
  if (size < largeSize) return;
  database.run(
    `DELETE FROM document_revisions WHERE rowid IN (SELECT id FROM
       (SELECT rowid AS id, row_number() OVER (PARTITION BY document_id ORDER BY rowid DESC) AS age
        FROM document_revisions)
     WHERE age > :kept ORDER BY age DESC, id LIMIT 100)`,
    { ':kept': KEPT_IN_LARGE_LIBRARY },
  );
}

const listDocumentRevisions = (
  ws: WorkspaceDatabase,
  { documentId, limit = KEPT_REVISIONS }: { documentId: string; limit?: number },
): DocumentRevisionRecord[] =>
  ws.database
    .rows(`SELECT * FROM document_revisions ${NEWEST_FIRST}`, { ':id': documentId, ':limit': limit })
    .map(mapDocumentRevision);

/** Restores a revision. The replaced state becomes a revision itself, so that this can be undone. */
async function restoreDocumentRevision(
  ws: WorkspaceDatabase,
  { revisionId }: { revisionId: string },
): Promise<DocumentResult & { revisions: DocumentRevisionRecord[] }> {
  const row = ws.database.first('SELECT * FROM document_revisions WHERE id = :id', { ':id': revisionId });
  if (!row) throw new Error(`Revision not found: ${revisionId}`);
  const { documentId, title, content, wordCount } = mapDocumentRevision(row);
  insertDocumentRevision(ws, getDocumentById(ws, documentId));
  ws.database.run(
    `UPDATE documents SET title = :title, content = :content, word_count = :words, updated_at = :now
     WHERE id = :id`,
    {
      ':id': documentId,
      ':title': title,
      ':content': content,
      ':words': wordCount,
      ':now': new Date().toISOString(),
    },
  );
  logDocumentActivity(ws, 'edited', getDocumentById(ws, documentId));
  await ws.persist();
  return { ...withProjectList(ws, documentId), revisions: listDocumentRevisions(ws, { documentId }) };
}

export const revisionOperations = {
  coordinated: { restoreDocumentRevision },
  direct: { listDocumentRevisions },
};
