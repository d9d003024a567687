import { getBookChildren } from '../../../shared/bookStructure';
import { documentIndex, resolveManuscriptId } from '../../../shared/documentBooks';
import type { DocumentRecord } from '../../../shared/records';

export const isTitlePageSection = (document: DocumentRecord): boolean =>
  document.type === 'section' && document.sectionKind === 'title_page';

/** One paragraph with nothing in it but blanks and line breaks is still an empty page. */
const EMPTY_PAGE = /^(<p>(\s|&nbsp;|<br\s*\/?\s*>)*<\/p>)?$/i;

export const isCustomTitlePageContent = (content: string | null | undefined): boolean =>
  !EMPTY_PAGE.test((content ?? '').trim());

export const isCustomTitlePageDocument = (document: DocumentRecord): boolean =>
  isTitlePageSection(document) && isCustomTitlePageContent(document.content);

export const isEmptyTitlePageDocument = (document: DocumentRecord): boolean =>
  isTitlePageSection(document) && !isCustomTitlePageContent(document.content);

export const listTitlePageDocuments = (
  bookId: string,
  documents: readonly DocumentRecord[],
): DocumentRecord[] => getBookChildren(bookId, null, documents).filter(isTitlePageSection);

export const listCustomTitlePageDocuments = (
  bookId: string,
  documents: readonly DocumentRecord[],
): DocumentRecord[] => getBookChildren(bookId, null, documents).filter(isCustomTitlePageDocument);

export function resolveManuscriptForTitlePage(
  activeDocument: DocumentRecord | null,
  documents: readonly DocumentRecord[],
): DocumentRecord | null {
  const bookId = activeDocument && resolveManuscriptId(activeDocument, documents);
  const book = bookId ? documentIndex(documents)(bookId) : undefined;
  return book?.type === 'manuscript' ? book : null;
}

/** "Anna", "Anna & Boris", "Anna, Boris & Clara"; null without a name. */
export function formatAuthorDisplayName(names: readonly (string | null | undefined)[]): string | null {
  const known = names.map((name) => name?.trim()).filter((name) => !!name);
  const last = known.pop();
  if (!last) return null;
  return known.length > 0 ? `${known.join(', ')} & ${last}` : last;
}
