/*
 * Filters each character's linked documents by the books that count for it, and maps the
 * character's id to the number left. A character without links gets 0.
 */
import { getManuscriptDocumentIds } from '../../../shared/books/bookStory';
import type { CharacterRecord, DocumentRecord, LinkRecord } from '../../../shared/records';
import { linkedDocumentsByEntity } from '../links/linkedDocuments';

/** Counts the documents that each character is linked to, in its own book or, if it has none, in all books. */
export function countStoryLinks(
  characters: readonly CharacterRecord[],
  links: readonly LinkRecord[],
  documents: readonly DocumentRecord[],
): Map<string, number> {
  const linked = linkedDocumentsByEntity(links, 'character');
  // Keeps the document ids of each book, so that a book shared by many characters is worked out
  // once per call.
  const books = new Map<string, Set<string>>();
  const documentsOf = (bookId: string): Set<string> => {
    const known = books.get(bookId) ?? new Set(getManuscriptDocumentIds(bookId, documents));
    books.set(bookId, known);
    return known;
  };
  const allBooks = documents.filter(({ type }) => type === 'manuscript').map(({ id }) => id);
  // Stops at the first book that holds the document, so one found in two books still adds 1.
  const isIn = (bookIds: readonly string[], id: string) =>
    bookIds.some((bookId) => documentsOf(bookId).has(id));
  return new Map(
    characters.map(({ id, manuscriptId }) => {
      const bookIds = manuscriptId ? [manuscriptId] : allBooks;
      return [id, [...(linked.get(id) ?? [])].filter((document) => isIn(bookIds, document)).length];
    }),
  );
}
