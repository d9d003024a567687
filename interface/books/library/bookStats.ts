/*
 * Works out what the library shows about a book beyond its own record: chapter and word totals,
 * whether it passes the kind filter, and its description as plain text.
 */
import type { DocumentRecord } from '../../../shared/records';
import { htmlToText } from '../../../shared/text/htmlToText';

export interface BookStats {
  chapterCount: number;
  wordCount: number;
}

export const NO_STATS: BookStats = { chapterCount: 0, wordCount: 0 };

/** Counts the chapters and words of all books in only two passes over the documents. */
export function buildBookStats(
  books: readonly DocumentRecord[],
  documents: readonly DocumentRecord[],
): Map<string, BookStats> {
  // Each book gets its own copy of the zeros. A shared object would add every book's chapters to
  // the same totals.
  const stats = new Map(books.map(({ id }) => [id, { ...NO_STATS }]));
  // A new map with the same objects in it: adding to a part's entry adds to its book's totals.
  const holders = new Map(stats);
  // Parts are all registered before any chapter is counted, since a chapter may be listed before
  // its part.
  for (const { id, type, parentId } of documents) {
    const book = type === 'part' && parentId && stats.get(parentId);
    if (book) holders.set(id, book);
  }
  for (const { type, parentId, wordCount } of documents) {
    const book = type === 'chapter' && parentId && holders.get(parentId);
    // Skips whatever isn't a chapter, and chapters whose parent is neither a book nor one of its
    // parts.
    if (!book) continue;
    book.chapterCount += 1;
    book.wordCount += wordCount;
  }
  // Returns `stats`, not `holders`, so that the ids of parts don't appear among the books.
  return stats;
}

export const ALL_KINDS = 'all';

export const matchesKindFilter = (book: DocumentRecord, filter: string): boolean =>
  filter === ALL_KINDS || book.manuscriptKind === filter;

/**
 * Content without text gives null, not an empty string.
 */
export const getManuscriptDescription = ({ content }: DocumentRecord): string | null =>
  htmlToText(content) || null;
