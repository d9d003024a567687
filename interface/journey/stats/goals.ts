/** The word goals of books and chapters, and a score for today's writing. */
import type { DocumentRecord, Terminology } from '../../../shared/records';
import { getDocumentWordCount, isBookManuscript, resolveBookManuscriptId } from '../books';

export interface WritingGoal {
  /** The book or the chapter that has the goal. */
  document: DocumentRecord;
  currentWords: number;
  goal: number;
  /** The project's word for a book or a chapter. */
  label: string;
}

/** Books come before chapters, each in the order of their titles. */
export function getWritingGoalProgress(
  documents: readonly DocumentRecord[],
  terms: Pick<Terminology, 'manuscript' | 'chapter'>,
): WritingGoal[] {
  const isBookOrItsChapter = (document: DocumentRecord) =>
    isBookManuscript(document) ||
    (document.type === 'chapter' && resolveBookManuscriptId(document, documents) !== null);
  const isBook = ({ document }: WritingGoal) => Number(document.type === 'manuscript');
  return documents
    .filter((document) => (document.wordGoal ?? 0) > 0 && isBookOrItsChapter(document))
    .map((document) => ({
      document,
      currentWords: getDocumentWordCount(document, documents),
      goal: document.wordGoal ?? 0,
      label: document.type === 'manuscript' ? terms.manuscript : terms.chapter,
    }))
    .sort(
      (left, right) =>
        isBook(right) - isBook(left) || left.document.title.localeCompare(right.document.title),
    );
}

interface WritingScoreInput {
  wordsToday: number;
  dailyGoalWords: number | null;
  currentStreak: number;
}

/** Up to 100 points: 40 for the daily goal (20 without one), 30 for a streak of seven days, 30 for writing at all. */
export function computeWritingScore({
  wordsToday,
  dailyGoalWords,
  currentStreak,
}: WritingScoreInput): number {
  const hasWritten = wordsToday > 0;
  const forGoal =
    dailyGoalWords && dailyGoalWords > 0
      ? Math.min(40, Math.round((wordsToday / dailyGoalWords) * 40))
      : Number(hasWritten) * 20;
  const forStreak = Math.min(30, Math.round((currentStreak / 7) * 30));
  return Math.min(100, forGoal + forStreak + Number(hasWritten) * 30);
}
