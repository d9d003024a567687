import { randomUUID } from 'node:crypto';
import type { DocumentRecord, DocumentResult, DocumentRevisionRecord } from '../../../shared/records';
import { getDocumentById, withProjectList } from '../documents/read';
import { mapDocumentRevision } from '../rows/mappers';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { logDocumentActivity } from './activity';

const KEPT_REVISIONS = 20; // each autosave of a changed text adds one, so 20 may cover only minutes
// Not sorted by time: if the clock was set back, each new revision would count as the oldest, and be deleted at once.
const NEWEST_FIRST = 'WHERE document_id = :id ORDER BY rowid DESC LIMIT :limit';

/** Adds a revision with the current state of a document, and deletes the oldest ones. Call this before a change. */
export function insertDocumentRevision(ws: WorkspaceDatabase, document: DocumentRecord): void {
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
