import type { PlacedDocument } from '../../../shared/books/documentBooks';
import type { DocumentRecord } from '../../../shared/records';
import { logDocumentActivity } from '../history/activity';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { dissolvePart } from './dissolvePart';
import { getDocuments, getListedDocuments, getPlaces, requirePlace } from './read';

/**
 * Deletes a document: a book with all that lies in it, a part after its chapters moved up into the book, any
 * other document alone. Each can be brought back from its entry in the activity log.
 */
async function deleteDocument(
  ws: WorkspaceDatabase,
  { documentId }: { documentId: string },
): Promise<DocumentRecord[]> {
  const document = requirePlace(ws, documentId);
  const { id, projectId, type } = document;
  const places = getPlaces(ws, projectId);
  const ids = type === 'manuscript' ? [...collectDocumentDescendantIds(id, places), id] : [id];
  const records = getListedDocuments(ws, projectId, ids);
  ws.database.savepoint(() => {
    if (type === 'part') dissolvePart(ws, document, places);
    if (type === 'manuscript') removeItems(ws, document);
    for (const record of records) removeDocument(ws, record);
  });
  await ws.persist();
  return getDocuments(ws, projectId);
}

/** The ids of all that lies under a document, each after its own descendants. */
export function collectDocumentDescendantIds(
  parentId: string,
  documents: readonly PlacedDocument[],
): string[] {
  const children = new Map<string | null, PlacedDocument[]>();
  for (const document of documents) {
    const siblings = children.get(document.parentId);
    if (siblings) siblings.push(document);
    else children.set(document.parentId, [document]);
  }
  const met = new Set([parentId]); // a damaged chain may lead back to where it began
  const descendantsOf = (id: string): string[] =>
    (children.get(id) ?? []).flatMap((child) => {
      if (met.has(child.id)) return [];
      met.add(child.id);
      return [...descendantsOf(child.id), child.id];
    });
  return descendantsOf(parentId);
}

function removeItems(ws: WorkspaceDatabase, book: PlacedDocument): void {
  const items = 'SELECT id FROM items WHERE manuscript_id = :book AND project_id = :projectId';
  const params = { ':book': book.id, ':projectId': book.projectId };
  ws.database.run(
    `DELETE FROM links WHERE (source_type = 'item' AND source_id IN (${items}))
       OR (target_type = 'item' AND target_id IN (${items}))`,
    params,
  );
  ws.database.run('DELETE FROM items WHERE manuscript_id = :book AND project_id = :projectId', params);
}

/** Triggers remove the document's tags; its revisions stay, for the day it is restored. */
function removeDocument(ws: WorkspaceDatabase, document: DocumentRecord): void {
  const id = { ':id': document.id };
  logDocumentActivity(ws, 'deleted', document, JSON.stringify(document));
  ws.database.run('DELETE FROM documents WHERE id = :id', id);
  ws.database.run('DELETE FROM document_comments WHERE document_id = :id', id);
  ws.database.run(
    `DELETE FROM links WHERE (source_type = 'document' AND source_id = :id)
       OR (target_type = 'document' AND target_id = :id)`,
    id,
  );
}

export const documentDeletion = { coordinated: { deleteDocument }, direct: {} };
