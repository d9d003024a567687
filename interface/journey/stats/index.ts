/** The figures of the author's writing, for views outside the statistics page. */
export { computeWritingAnalytics, type WritingAnalytics } from './analytics';
export { computeWritingScore } from './goals';
