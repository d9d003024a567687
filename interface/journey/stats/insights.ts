/** Sentences that tell the author something about the figures. */
export type InsightKey = 'streak' | 'pages' | 'averageChapter' | 'weekday' | 'avgWritingDay' | 'paceToFinish';

export interface WritingInsight {
  /** Of the text "pages.writingStats.insights.<key>". */
  key: InsightKey;
  /** What stands in its gaps. */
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

/** The weekday with the most words may have them from many weak days. */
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
  const tell = (isWorthIt: boolean, key: InsightKey, params: WritingInsight['params']) => {
    if (isWorthIt) insights.push({ key, params });
  };
  tell(streaks.current > 1, 'streak', { days: streaks.current });
  tell(progress.manuscriptWords > 0, 'pages', { pages: progress.estimatedPages });
  tell(manuscript.averageChapterLength > 0, 'averageChapter', { words: manuscript.averageChapterLength });
  // One good Monday makes no habit.
  tell(habits.writingDays > 1 && isStrongestWeekday(habits), 'weekday', {
    weekday: habits.mostProductiveWeekday ?? '',
    words: habits.averageWordsPerDay,
  });
  tell(daily.averageWordsPerDay > 0, 'avgWritingDay', { words: daily.averageWordsPerDay });
  tell((estimatedFinishDays ?? 0) > 0, 'paceToFinish', { days: estimatedFinishDays ?? 0 });
  return insights;
}
