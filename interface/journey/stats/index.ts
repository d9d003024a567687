/** The figures behind the statistics: what other views may use of them. */
export { computeWritingAnalytics, type WritingAnalytics, type WritingAnalyticsInput } from './analytics';
export { buildLivingBookshelfBooks, type LivingBookshelfBook } from './books';
export { computeWritingScore, getWritingGoalProgress, type WritingGoal } from './goals';
export {
  createWritingHistory,
  getChartAxisLabel,
  type WritingHistoryBucket,
  type WritingHistoryPeriod,
  type WritingHistorySummary,
} from './historyBuckets';
export type { WritingInsight } from './insights';
