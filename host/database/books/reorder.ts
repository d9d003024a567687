import type { BookStructureItem, DocumentRecord } from '../../../shared/records';
import {
  type DocumentNode,
  findDocumentNode,
  getDocuments,
  requireDocumentNode,
  resolveManuscriptIdForDocument,
} from '../documents/read';
import type { WorkspaceDatabase } from '../workspaceDatabase';

interface BookOrder {
  projectId: string;
  manuscriptId: string;
  items: BookStructureItem[];
}

/** Saves the structure of a book after the author has rearranged it. */
async function reorderBookStructure(ws: WorkspaceDatabase, input: BookOrder): Promise<DocumentRecord[]> {
  const { projectId, manuscriptId, items } = input;
  const now = new Date().toISOString();
  for (const item of items) {
    const document = requireDocumentNode(ws, item.id);
    if (!mayMove(ws, document, item.parentId, manuscriptId)) continue;
    ws.database.run(
      'UPDATE documents SET parent_id = :parent, sort_order = :order, updated_at = :now WHERE id = :id',
      { ':id': document.id, ':parent': item.parentId, ':order': item.sortOrder, ':now': now },
    );
  }
  await ws.persist();
  return getDocuments(ws, projectId);
}

/**
 * Whether a document of the book may be moved to a new parent. The request may still name a part that has been deleted
 * meanwhile: a chapter in it would vanish from the book.
 */
function mayMove(
  ws: WorkspaceDatabase,
  document: DocumentNode,
  parentId: string | null,
  bookId: string,
): boolean {
  if (document.type === 'manuscript') return false;
  if (resolveManuscriptIdForDocument(ws, document) !== bookId) return false;
  if (parentId === bookId) return true;
  const parent = parentId && document.type !== 'part' ? findDocumentNode(ws, parentId) : null;
  return parent?.type === 'part' && parent.parentId === bookId;
}

export const orderOperations = { coordinated: { reorderBookStructure }, direct: {} };
