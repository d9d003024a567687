/** The books, chapters and scenes that count in statistics: newsletters and documents outside of books don't. */
import { flattenBookChapters, sumWords } from '../../shared/books/bookStructure';
import { matchesManuscriptSectionVariant } from '../../shared/books/classification';
import { documentIndex, resolveManuscriptId } from '../../shared/books/documentBooks';
import type { DocumentRecord } from '../../shared/records';
import { percentOf } from './percent';

type Documents = readonly DocumentRecord[];

export const isBookManuscript = (document: DocumentRecord): boolean =>
  document.type === 'manuscript' && matchesManuscriptSectionVariant(document, 'books');

export const getBookManuscripts = (documents: Documents): DocumentRecord[] =>
  documents.filter(isBookManuscript);

/** The id of the book that contains the document, or null. */
export function resolveBookManuscriptId(document: DocumentRecord, documents: Documents): string | null {
  const id = resolveManuscriptId(document, documents);
  const manuscript = id === null ? undefined : documentIndex(documents)(id);
  return manuscript && isBookManuscript(manuscript) ? id : null;
}

/** The chapters of all books, one book after the other, in reading order. */
export const getBookChapters = (documents: Documents): DocumentRecord[] =>
  getBookManuscripts(documents).flatMap(({ id }) => flattenBookChapters(id, documents));

export const getBookScenes = (documents: Documents): DocumentRecord[] =>
  documents.filter(
    (document) =>
      (document.type === 'scene' || (document.type === 'chapter' && document.sceneType)) &&
      resolveBookManuscriptId(document, documents) !== null,
  );

/** For a manuscript, the sum of its chapters. The word count in its own record is ignored. */
export const getDocumentWordCount = (document: DocumentRecord, documents: Documents): number =>
  document.type === 'manuscript' ? sumWords(flattenBookChapters(document.id, documents)) : document.wordCount;

interface LivingBookshelfBook {
  id: string;
  title: string;
  words: number;
  chapters: number;
  /** Null for a book without a word goal. */
  goalPercent: number | null;
}

/** All books for the bookshelf, the longest first. */
export const buildLivingBookshelfBooks = (documents: Documents): LivingBookshelfBook[] =>
  getBookManuscripts(documents)
    .map(({ id, title, wordGoal }) => {
      const chapters = flattenBookChapters(id, documents);
      const words = sumWords(chapters);
      const goalPercent = wordGoal && wordGoal > 0 ? percentOf(words, wordGoal) : null;
      return { id, title, words, chapters: chapters.length, goalPercent };
    })
    .sort((left, right) => right.words - left.words);
