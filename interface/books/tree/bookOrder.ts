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
 * Saves moves of a book's pages. The list changes only with the host's response, so a move made before that builds on
 * the order that was sent last: otherwise it would undo the previous move.
 */
export function createBookOrder() {
  let sent: BookStructureItem[] | null = null;
  return {
    /** `findTarget` gets the structure as it will be once the previous moves are saved. Rejects if the save fails. */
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
