import { getBookChildren } from '../../../shared/books/bookStructure';
import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import type { DocumentRecord } from '../../../shared/records';

/** The documents that the editor's "previous" and "next" buttons step through. */
export function getBookEditorSiblings(
  document: DocumentRecord,
  documents: readonly DocumentRecord[],
): DocumentRecord[] {
  const bookId = resolveManuscriptId(document, documents);
  if (!bookId || (document.type !== 'chapter' && document.type !== 'section')) return [];
  const parentId = document.type === 'chapter' ? document.parentId : bookId;
  return getBookChildren(bookId, parentId, documents).filter(({ type }) => type === document.type);
}
