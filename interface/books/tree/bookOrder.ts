import { type BookStructureNode, buildBookStructure } from '../../../shared/books/bookStructure';
import type { BookStructureItem, DocumentRecord } from '../../../shared/records';
import { buildBookOrderItems, type DropTarget, reorderBookStructureNodes } from './bookTree';

export interface OrderedBook {
  projectId: string;
  bookId: string;
  documents: readonly DocumentRecord[];
  onDocumentsChanged: (documents: DocumentRecord[]) => void;
}

const withOrder = (documents: readonly DocumentRecord[], items: BookStructureItem[]) => {
  const itemsById = new Map(items.map((item) => [item.id, item]));
  return documents.map((document) => ({ ...document, ...itemsById.get(document.id) }));
};

/**
 * Stores moves in books. What is shown changes with the host's answer; a move made before that starts from the order
 * sent last, or it would undo the one before it.
 */
export function createBookOrder() {
  let sent: BookStructureItem[] | null = null;
  return {
    /** After a failure the book keeps the order that is stored, and shows it. `findTarget` is given the tree as it will be once everything sent is stored. */
    async move(
      { projectId, bookId, documents, onDocumentsChanged }: OrderedBook,
      id: string,
      findTarget: (structure: BookStructureNode[]) => DropTarget | null,
    ): Promise<void> {
      const expected = buildBookStructure(bookId, sent ? withOrder(documents, sent) : documents);
      const target = findTarget(expected);
      const next = target && reorderBookStructureNodes(expected, id, target.id, target.position);
      if (!next) return;
      const items = buildBookOrderItems(bookId, next);
      sent = items;
      try {
        onDocumentsChanged(
          await window.lorewick.documents.reorderBookStructure({ projectId, manuscriptId: bookId, items }),
        );
      } finally {
        if (sent === items) sent = null;
      }
    },
  };
}
