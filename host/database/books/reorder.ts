import type { BookStructureItem, DocumentRecord } from '../../../shared/records';
import {
  findPlace,
  getDocuments,
  type Place,
  requirePlace,
  resolveManuscriptIdForDocument,
} from '../documents/read';
import type { WorkspaceDatabase } from '../workspaceDatabase';

interface BookOrder {
  projectId: string;
  manuscriptId: string;
  items: BookStructureItem[];
}

/** Takes over the tree of a book as the author arranged it. */
async function reorderBookStructure(ws: WorkspaceDatabase, input: BookOrder): Promise<DocumentRecord[]> {
  const { projectId, manuscriptId, items } = input;
  const now = new Date().toISOString();
  for (const item of items) {
    const document = requirePlace(ws, item.id);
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
 * Books stay where they are, and so does what belongs to another book. The tree may be older than the last
 * deletion: under a part that is gone, a chapter would vanish from its book.
 */
function mayMove(ws: WorkspaceDatabase, document: Place, parentId: string | null, bookId: string): boolean {
  if (document.type === 'manuscript') return false;
  if (resolveManuscriptIdForDocument(ws, document) !== bookId) return false;
  if (parentId === bookId) return true;
  const parent = parentId && document.type !== 'part' ? findPlace(ws, parentId) : null;
  return parent?.type === 'part' && parent.parentId === bookId;
}

export const orderOperations = { coordinated: { reorderBookStructure }, direct: {} };
