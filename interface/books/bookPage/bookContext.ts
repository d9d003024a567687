import { documentIndex } from '../../../shared/books/documentBooks';
import type { DocumentRecord } from '../../../shared/records';

interface BookContextState {
  state: 'active' | 'refreshing' | 'loading' | 'missing' | 'none';
  book: DocumentRecord | null;
}

/** Whether a page can show its book. A book only counts as missing once the documents are loaded. */
export function resolveBookContext(
  documents: readonly DocumentRecord[],
  bookId: string | null,
  status: 'ready' | 'refreshing' | 'loading',
): BookContextState {
  const found = bookId ? documentIndex(documents)(bookId) : undefined;
  if (found?.type === 'manuscript')
    return { state: status === 'ready' ? 'active' : 'refreshing', book: found };
  if (status !== 'ready') return { state: 'loading', book: null };
  return { state: bookId ? 'missing' : 'none', book: null };
}
