import type { ManuscriptOrder } from '../home/manuscriptOrder';

export type BooksView = 'shelf' | 'grid' | 'list';

const VIEW_KEY = 'lorewick.books.view-mode';
const ORDER_KEY = 'lorewick.books.sort-order';

/** A choice that the window remembers; null when there is none, or no storage. */
export function readChoice(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function writeChoice(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
  } catch {
    // Full or switched off: the choice lasts until the page is left.
  }
}

export function readBooksView(): BooksView {
  const stored = readChoice(VIEW_KEY);
  if (stored === 'current') return 'grid'; // its name in earlier versions
  return stored === 'grid' || stored === 'list' ? stored : 'shelf';
}

export const readBooksOrder = (): ManuscriptOrder =>
  readChoice(ORDER_KEY) === 'oldest' ? 'oldest' : 'newest';

export const writeBooksView = (view: BooksView): void => writeChoice(VIEW_KEY, view);
export const writeBooksOrder = (order: ManuscriptOrder): void => writeChoice(ORDER_KEY, order);
