import { randomUUID } from 'node:crypto';
import type { PlacedDocument } from '../../../shared/books/documentBooks';
import type { DocumentRecord } from '../../../shared/records';
import { type Deletion, logDocumentActivity } from '../history/activity';
import { deleteRowsOf, readRowsOf } from '../history/deletedRows';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { dissolvePart } from './dissolvePart';
import { getDocumentNodes, getDocuments, getListedDocuments, requireDocumentNode } from './read';

/**
 * Deletes a document. With a book, its documents and items are deleted; the chapters of a part move up into the book.
 * The entry in the activity log can restore that.
 */
async function deleteDocument(
  ws: WorkspaceDatabase,
  { documentId }: { documentId: string },
): Promise<DocumentRecord[]> {
  const document = requireDocumentNode(ws, documentId);
  const { id, projectId, type } = document;
  const nodes = getDocumentNodes(ws, projectId);
  const ids = type === 'manuscript' ? [...collectDocumentDescendantIds(id, nodes), id] : [id];
  const entryIds = ids.map(() => randomUUID());
  const chapterIds = type === 'part' ? nodes.filter(({ parentId }) => parentId === id).map(idOf) : [];
  const records = getListedDocuments(ws, projectId, ids);
  ws.database.savepoint(() => {
    if (type === 'part') dissolvePart(ws, document, nodes);
    for (const [at, record] of records.entries()) {
      const rows = readRowsOf(ws.database, record.id);
      const deletion: Deletion = { ...record, rows, ...(record.id === id && { entryIds, chapterIds }) };
      logDocumentActivity(ws, 'deleted', record, JSON.stringify(deletion), entryIds[at]);
      // The document's revisions stay in the database, in case it is restored.
      deleteRowsOf(ws.database, record.id);
      ws.database.run('DELETE FROM documents WHERE id = :id', { ':id': record.id });
    }
  });
  await ws.persist();
  return getDocuments(ws, projectId);
}

const idOf = ({ id }: PlacedDocument): string => id;

/** The ids of all descendants of a document. Each comes after its own descendants. */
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
  const visited = new Set([parentId]); // in damaged data, a document may be its own ancestor
  const descendantsOf = (id: string): string[] =>
    (children.get(id) ?? []).flatMap((child) => {
      if (visited.has(child.id)) return [];
      visited.add(child.id);
      return [...descendantsOf(child.id), child.id];
    });
  return descendantsOf(parentId);
}

export const documentDeletion = { coordinated: { deleteDocument }, direct: {} };
