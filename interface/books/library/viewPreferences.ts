import type { ManuscriptOrder } from '../home/manuscriptOrder';

export type BooksView = 'shelf' | 'grid' | 'list';

const VIEW_KEY = 'lorewick.books.view-mode';
const ORDER_KEY = 'lorewick.books.sort-order';

function read(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

function write(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
  } catch {
    // Full or switched off: the choice lasts until the page is left.
  }
}

export function readBooksView(): BooksView {
  const stored = read(VIEW_KEY);
  if (stored === 'current') return 'grid'; // its name in earlier versions
  return stored === 'grid' || stored === 'list' ? stored : 'shelf';
}

export const readBooksOrder = (): ManuscriptOrder => (read(ORDER_KEY) === 'oldest' ? 'oldest' : 'newest');

export const writeBooksView = (view: BooksView): void => write(VIEW_KEY, view);
export const writeBooksOrder = (order: ManuscriptOrder): void => write(ORDER_KEY, order);
