import type { Terminology } from '../../../shared/records';

/** The project's own word, as it stands after a number. */
export const getChapterWord = (count: number, terms: Terminology) =>
  (count === 1 ? terms.chapter : terms.chapters).toLowerCase();
