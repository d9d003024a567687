/** Sentences that tell the author something about the figures. */
export type InsightKey = 'streak' | 'pages' | 'averageChapter' | 'weekday' | 'avgWritingDay' | 'paceToFinish';

export interface WritingInsight {
  /** The text key is "pages.writingStats.insights.<key>". */
  key: InsightKey;
  /** The values for the text's placeholders. */
  params: Record<string, string | number>;
}

interface Figures {
  progress: { manuscriptWords: number; estimatedPages: number };
  daily: { averageWordsPerDay: number };
  streaks: { current: number };
  manuscript: { averageChapterLength: number };
  habits: {
    mostProductiveWeekday: string | null;
    writingDays: number;
    averageWordsPerDay: number;
    productivityMultiplier: number | null;
  };
  estimatedFinishDays: number | null;
}

/** Whether the author writes more per day on the weekday with the most words, and not just more often. */
export const isStrongestWeekday = ({
  productivityMultiplier,
}: Pick<Figures['habits'], 'productivityMultiplier'>): boolean => (productivityMultiplier ?? 0) > 1;

export function buildInsights({
  progress,
  daily,
  streaks,
  manuscript,
  habits,
  estimatedFinishDays,
}: Figures): WritingInsight[] {
  const insights: WritingInsight[] = [];
  const addIf = (isRelevant: boolean, key: InsightKey, params: WritingInsight['params']) => {
    if (isRelevant) insights.push({ key, params });
  };
  addIf(streaks.current > 1, 'streak', { days: streaks.current });
  addIf(progress.manuscriptWords > 0, 'pages', { pages: progress.estimatedPages });
  addIf(manuscript.averageChapterLength > 0, 'averageChapter', { words: manuscript.averageChapterLength });
  // A weekday on which the author has written only once isn't a habit.
  addIf(habits.writingDays > 1 && isStrongestWeekday(habits), 'weekday', {
    weekday: habits.mostProductiveWeekday ?? '',
    words: habits.averageWordsPerDay,
  });
  addIf(daily.averageWordsPerDay > 0, 'avgWritingDay', { words: daily.averageWordsPerDay });
  addIf((estimatedFinishDays ?? 0) > 0, 'paceToFinish', { days: estimatedFinishDays ?? 0 });
  return insights;
}
