/*
 * Turns the documents, the style profile, the graph and the stored writing history into the
 * figures of the statistics page. `computeWritingAnalytics` reads the history and the books once,
 * hands them to one helper for each group of figures, and builds the insights last, from the
 * finished groups. The helpers keep no state; those for days and streaks also query the opened
 * history. Figures that cannot be computed are mostly null, which lets the page tell "unknown"
 * from a real zero.
 */
import { sumWords } from '../../../shared/books/bookStructure';
import type { DocumentRecord, GraphSnapshot, StyleProfileRecord, Terminology } from '../../../shared/records';
import {
  addDays,
  getLocalDateKey,
  getWeekdayLabel,
  parseLocalDateKey,
  startOfWeek,
} from '../../session/dates';
import { getBookChapters, getBookManuscripts, getBookScenes } from '../books';
import type { DailyWritingStats, WritingHistoryTotals, WritingSession } from '../history';
import { percentOf } from '../percent';
import { getWritingGoalProgress, type WritingGoal } from './goals';
import { computeGraphStats } from './graphFigures';
import { buildHeatmap } from './heatmap';
import { buildInsights } from './insights';
import { openHistory } from './openHistory';

/**
 * These two turn words into rough sizes: 2500 words make 10 pages and 13,750 characters.
 */
const WORDS_PER_PAGE = 250;
const CHARS_PER_WORD = 5.5;
/** The fastest writing speed ignores days with fewer minutes: a pasted page would set the record. */
const MIN_MINUTES_FOR_SPEED = 5;
/**
 * The most words shown in each vocabulary list.
 */
const LISTED_WORDS = 8;

interface WritingAnalyticsInput {
  documents: readonly DocumentRecord[];
  styleProfile: StyleProfileRecord | null;
  terms: Pick<Terminology, 'manuscript' | 'chapter'>;
  graphSnapshot: GraphSnapshot | null;
  /** Undefined for the history that earlier versions recorded independently of workspaces. */
  databasePath?: string | null;
  dateLocale: string;
}

/**
 * Derived from the function, so a figure added there is known to the components without a second
 * declaration.
 */
export type WritingAnalytics = ReturnType<typeof computeWritingAnalytics>;

export function computeWritingAnalytics({
  documents,
  styleProfile,
  terms,
  graphSnapshot,
  databasePath,
  dateLocale,
}: WritingAnalyticsInput) {
  const session = openHistory(databasePath);
  const days = session.getAllDailyWritingStats();
  const totals = session.getSessionHistoryTotals();
  // Read once and shared, so that the ranges of days, weeks and months below start from the same
  // moment even if midnight passes meanwhile.
  const now = new Date();
  const goals = getWritingGoalProgress(documents, terms);
  const chapters = getBookChapters(documents);
  const scenes = getBookScenes(documents);
  // Only the first goal feeds the progress figures, so the order of `getWritingGoalProgress`
  // decides which one that is. Without goals it is undefined.
  const progress = measureProgress(getBookManuscripts(documents).length, chapters, scenes, goals[0]);
  const daily = measureDays(session, days, totals, now);
  // The order matters in one place: the estimate needs `progress` and `daily`, which are therefore
  // computed beforehand.
  const groups = {
    progress,
    daily,
    streaks: { ...measureStreaks(session, days, now), heatmap: buildHeatmap(databasePath) },
    productivity: measureSpeed(days, totals),
    manuscript: measureChapters(chapters, scenes),
    goals,
    vocabulary: describeVocabulary(styleProfile),
    habits: findBestWeekday(days, totals, dateLocale),
    graph: computeGraphStats(graphSnapshot),
    estimatedFinishDays: estimateFinishDays(progress.wordsRemainingUntilGoal, daily.averageWordsPerDay),
  };
  // Insights come last because they are chosen from the other groups.
  return { ...groups, insights: buildInsights(groups) };
}

/** Rounded to a whole number; 0 if `count` is 0. */
const average = (total: number, count: number): number => (count > 0 ? Math.round(total / count) : 0);
const toOneDecimal = (value: number): number => Math.round(value * 10) / 10;
/**
 * A chapter or scene counts as completed or written as soon as it has a single word.
 */
const hasWords = ({ wordCount }: DocumentRecord): boolean => wordCount > 0;

/**
 * Sums the words of the chapters; the manuscript contributes only to the number of books. The
 * percentages are null without chapters or without a goal, and the remaining words stop at 0 once
 * the goal is passed.
 */
function measureProgress(
  manuscripts: number,
  chapters: readonly DocumentRecord[],
  scenes: readonly DocumentRecord[],
  goal: WritingGoal | undefined,
) {
  const manuscriptWords = sumWords(chapters);
  const chaptersCompleted = chapters.filter(hasWords).length;
  return {
    manuscriptWords,
    estimatedCharacters: Math.round(manuscriptWords * CHARS_PER_WORD),
    estimatedPages: Math.round(manuscriptWords / WORDS_PER_PAGE),
    chaptersCompleted,
    scenesCompleted: scenes.filter(hasWords).length,
    manuscripts,
    draftCompletionPercent: chapters.length > 0 ? percentOf(chaptersCompleted, chapters.length) : null,
    goalProgressPercent: goal ? percentOf(goal.currentWords, goal.goal) : null,
    wordsRemainingUntilGoal: goal ? Math.max(0, goal.goal - goal.currentWords) : null,
  };
}

/**
 * Averages divide by the days and sessions of writing, not by the days of the calendar: 2000 words
 * on two days within a month give 1000 a day.
 */
function measureDays(
  session: WritingSession,
  days: readonly DailyWritingStats[],
  totals: WritingHistoryTotals,
  now: Date,
) {
  // The leading 0 covers an empty history, for which `Math.max` would otherwise return minus
  // infinity.
  const most = Math.max(0, ...days.map(({ words }) => words));
  // Finds the first day with the highest count, so the order of `days` decides between equals. Is
  // `false` if nothing was written.
  const best = most > 0 && days.find(({ words }) => words === most);
  return {
    wordsToday: session.getWordsWrittenToday(),
    wordsYesterday: session.getDailyWordCount(getLocalDateKey(addDays(now, -1))),
    wordsThisWeek: session.sumWordsInRange(startOfWeek(now), now),
    wordsThisMonth: session.sumWordsInRange(new Date(now.getFullYear(), now.getMonth(), 1), now),
    wordsThisYear: session.sumWordsInRange(new Date(now.getFullYear(), 0, 1), now),
    averageWordsPerDay: average(totals.totalWords, totals.writingDays),
    averageWordsPerSession: average(totals.totalWords, totals.totalSessions),
    bestWritingDay: best ? { dateKey: best.dateKey, words: best.words } : null,
    longestWritingSessionMinutes: Math.max(0, ...days.map(({ minutes }) => minutes)),
    writingSessions: totals.totalSessions,
  };
}

function measureStreaks(session: WritingSession, days: readonly DailyWritingStats[], now: Date) {
  // The year and month at the start of the key, such as "2026-01", which the keys of this month's
  // days share.
  const month = getLocalDateKey(now).slice(0, 7);
  const daysWrittenThisMonth = days.filter(
    ({ dateKey, words }) => words > 0 && dateKey.startsWith(month),
  ).length;
  // Today counts as skipped until something is written: on the 16th of a month without words the
  // result is 16. The limit of 0 matters if the history holds days later than today.
  return {
    current: session.getWritingStreakFromSession(),
    longest: session.getLongestWritingStreak(),
    daysWrittenThisMonth,
    daysSkippedThisMonth: Math.max(0, now.getDate() - daysWrittenThisMonth),
  };
}

function measureSpeed(days: readonly DailyWritingStats[], totals: WritingHistoryTotals) {
  const { totalWords, totalMinutes, totalSessions } = totals;
  // Speeds of whole days, as the history has no finer figures here. 900 words in 3 minutes are
  // ignored, 500 in 5 minutes count as 100 a minute.
  const speeds = days
    .filter(({ words, minutes }) => words > 0 && minutes >= MIN_MINUTES_FOR_SPEED)
    .map(({ words, minutes }) => words / minutes);
  // Days without minutes are dropped, or the shortest time would be 0 as soon as one day had none
  // recorded.
  const lengths = days.map(({ minutes }) => minutes).filter((minutes) => minutes > 0);
  return {
    averageWordsPerMinute: totalMinutes > 0 ? toOneDecimal(totalWords / totalMinutes) : null,
    fastestWordsPerMinute: speeds.length > 0 ? toOneDecimal(Math.max(...speeds)) : null,
    slowestSessionMinutes: lengths.length > 0 ? Math.min(...lengths) : null,
    averageSessionMinutes: totalSessions > 0 ? Math.round(totalMinutes / totalSessions) : null,
    totalWritingMinutes: totalMinutes,
    totalSessions,
  };
}

function measureChapters(chapters: readonly DocumentRecord[], scenes: readonly DocumentRecord[]) {
  // `filter` returns a new array, so sorting it leaves the caller's chapters in their order.
  const written = chapters.filter(hasWords).sort((left, right) => right.wordCount - left.wordCount);
  const writtenScenes = scenes.filter(hasWords);
  // Used to find the first of several equally short chapters. The sort keeps equals in their
  // order, so simply taking the last element would name the last of them.
  const fewest = written.at(-1)?.wordCount;
  const name = (chapter: DocumentRecord | undefined) =>
    chapter ? { title: chapter.title, words: chapter.wordCount } : null;
  return {
    totalChapters: chapters.length,
    averageChapterLength: average(sumWords(written), written.length),
    longestChapter: name(written[0]),
    shortestChapter: name(written.find(({ wordCount }) => wordCount === fewest)),
    averageSceneLength: average(sumWords(writtenScenes), writtenScenes.length),
    sceneCount: scenes.length,
  };
}

/**
 * Without a profile the numbers are null but the lists are empty, so the lists can be shown
 * without a check.
 */
const describeVocabulary = (profile: StyleProfileRecord | null) => ({
  uniqueWords: profile?.commonWords.length ?? null,
  averageSentenceLength: profile?.averageSentenceLength ?? null,
  averageParagraphLength: profile?.averageParagraphLength ?? null,
  mostUsedWords: profile?.commonWords.slice(0, LISTED_WORDS) ?? [],
  overusedWords: profile?.overusedWords.slice(0, LISTED_WORDS) ?? [],
  sentenceCount: profile?.sentenceCount ?? null,
  paragraphCount: profile?.paragraphCount ?? null,
});

/**
 * Finds the weekday with the most words in total and compares its average with that of the other
 * weekdays. Mondays with 1200 words on two days average 600; if Tuesday has 900 and Wednesday 500,
 * the others average 700 and the multiplier is 0.9. The strongest weekday by total can thus have a
 * multiplier below 1.
 */
function findBestWeekday(
  days: readonly DailyWritingStats[],
  totals: WritingHistoryTotals,
  dateLocale: string,
) {
  // Indexed like `getDay`, from 0 for Sunday to 6 for Saturday. The callback creates a separate
  // object for each weekday, as they are changed below.
  const weekdays = Array.from({ length: 7 }, () => ({ words: 0, days: 0 }));
  for (const { dateKey, words } of days) {
    // A key that cannot be parsed leads to index -1, hence to undefined, and the next line skips
    // the day.
    const weekday = weekdays[parseLocalDateKey(dateKey)?.getDay() ?? -1];
    if (!weekday || words <= 0) continue;
    weekday.words += words;
    weekday.days += 1;
  }
  const most = Math.max(...weekdays.map(({ words }) => words));
  // The first weekday wins a tie, counted from Sunday. Null means that no day has words; the next
  // line then falls back to an empty record.
  const index = most > 0 ? weekdays.findIndex(({ words }) => words === most) : null;
  const best = weekdays[index ?? -1] ?? { words: 0, days: 0 };
  const averageWordsPerDay = average(best.words, best.days);
  // Weekdays without writing are left out, which also keeps the division by `days` below from
  // being one by zero.
  const others = weekdays.filter((weekday) => weekday !== best && weekday.days > 0);
  // Each weekday weighs the same, however many days it has. Without other weekdays this is not a
  // number, but the multiplier is then null and does not use it.
  const otherAverage = others.reduce((sum, { words, days }) => sum + words / days, 0) / others.length;
  return {
    mostProductiveWeekdayIndex: index,
    mostProductiveWeekday: index === null ? null : getWeekdayLabel(index, dateLocale),
    totalWords: best.words,
    writingDays: best.days,
    averageWordsPerDay,
    sharePercent: average(best.words * 100, totals.totalWords),
    productivityMultiplier:
      averageWordsPerDay > 0 && others.length > 0 ? toOneDecimal(averageWordsPerDay / otherAverage) : null,
  };
}

/**
 * Rounded up, so 100 words at 1000 a day still take 1 day. A goal already reached (0 words) gives
 * null like a missing goal, and so does an average of 0.
 */
const estimateFinishDays = (wordsRemaining: number | null, wordsPerDay: number): number | null =>
  wordsRemaining && wordsPerDay > 0 ? Math.ceil(wordsRemaining / wordsPerDay) : null;
