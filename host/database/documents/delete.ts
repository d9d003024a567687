import { randomUUID } from 'node:crypto';
import type { PlacedDocument } from '../../../shared/books/documentBooks';
import type { DocumentRecord } from '../../../shared/records';
import { type Deletion, logDocumentActivity } from '../history/activity';
import { deleteRowsOf, readRowsOf } from '../history/deletedRows';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { dissolvePart } from './dissolvePart';
import { getDocuments, getListedDocuments, getPlaces, requirePlace } from './read';

/**
 * Deletes a document: a book with all that lies in it, a part after its chapters moved up into the book, any
 * other document alone. All of it can be brought back from the entry in the activity log.
 */
async function deleteDocument(
  ws: WorkspaceDatabase,
  { documentId }: { documentId: string },
): Promise<DocumentRecord[]> {
  const document = requirePlace(ws, documentId);
  const { id, projectId, type } = document;
  const places = getPlaces(ws, projectId);
  const ids = type === 'manuscript' ? [...collectDocumentDescendantIds(id, places), id] : [id];
  const entryIds = ids.map(() => randomUUID());
  const chapterIds = type === 'part' ? places.filter(({ parentId }) => parentId === id).map(idOf) : [];
  const records = getListedDocuments(ws, projectId, ids);
  ws.database.savepoint(() => {
    if (type === 'part') dissolvePart(ws, document, places);
    for (const [at, record] of records.entries()) {
      const rows = readRowsOf(ws.database, record.id);
      const deletion: Deletion = { ...record, rows, ...(record.id === id && { entryIds, chapterIds }) };
      logDocumentActivity(ws, 'deleted', record, JSON.stringify(deletion), entryIds[at]);
      // The document's revisions stay, for the day it is restored.
      deleteRowsOf(ws.database, record.id);
      ws.database.run('DELETE FROM documents WHERE id = :id', { ':id': record.id });
    }
  });
  await ws.persist();
  return getDocuments(ws, projectId);
}

const idOf = ({ id }: PlacedDocument): string => id;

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

export const documentDeletion = { coordinated: { deleteDocument }, direct: {} };
