import type { Terminology } from '../../../shared/records';

/** "chapter" or "chapters" in the project's terminology, for use after a number. */
export const getChapterWord = (count: number, terms: Terminology) =>
  (count === 1 ? terms.chapter : terms.chapters).toLowerCase();
