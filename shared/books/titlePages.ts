/*
 * Finds the book that a title page belongs to and formats its authors' names for display. The
 * helpers for custom title pages are passed on from `bookMatter`, so callers can import them from
 * here too.
 */
import type { DocumentRecord } from '../records';
import { documentIndex, resolveManuscriptId } from './documentBooks';

export {
  isCustomTitlePageContent,
  isCustomTitlePageDocument,
  listCustomTitlePageDocuments,
} from './bookMatter';

export function resolveManuscriptForTitlePage(
  activeDocument: DocumentRecord | null,
  documents: readonly DocumentRecord[],
): DocumentRecord | null {
  const bookId = activeDocument && resolveManuscriptId(activeDocument, documents);
  // The lookup yields only an id, so the record is fetched from the same list. A manuscript that
  // is open but not in the list gives null.
  const book = bookId ? documentIndex(documents)(bookId) : undefined;
  return book?.type === 'manuscript' ? book : null;
}

/** "Anna", "Anna & Boris", "Anna, Boris & Clara"; null without a name. */
export function formatAuthorDisplayName(names: readonly (string | null | undefined)[]): string | null {
  // Blank names go before the last one is taken, so they can't end up after the "&".
  const known = names.map((name) => name?.trim()).filter((name) => !!name);
  const last = known.pop();
  if (!last) return null;
  return known.length > 0 ? `${known.join(', ')} & ${last}` : last;
}
