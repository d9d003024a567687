/*
 * Remembers how the library was last shown, its view and its order, each under its own key in
 * local storage.
 */
import { readRemembered, rememberedChoice } from '../../session/remembered';

const BOOKS_VIEWS = ['shelf', 'grid', 'list'] as const;
export type BooksView = (typeof BOOKS_VIEWS)[number];

const VIEW_KEY = 'lorewick.books.view-mode';
/**
 * A stored value outside `BOOKS_VIEWS`, such as "table", is read as "shelf".
 */
const booksView = rememberedChoice(VIEW_KEY, BOOKS_VIEWS, 'shelf');

/** "current" is the grid's name in earlier versions. */
export const readBooksView = (): BooksView =>
  readRemembered(VIEW_KEY) === 'current' ? 'grid' : booksView.read();
export const writeBooksView = booksView.write;

export const booksOrder = rememberedChoice('lorewick.books.sort-order', ['newest', 'oldest'], 'newest');
