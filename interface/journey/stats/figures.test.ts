// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { DocumentRecord, GraphSnapshot } from '../../../shared/records';
import { addDays, getLocalDateKey } from '../../session/dates';
import { buildLivingBookshelfBooks } from '../books';
import { storageKey } from '../entry';
import { computeWritingAnalytics } from './analytics';
import { computeWritingScore, getWritingGoalProgress } from './goals';
import { computeGraphStats } from './graphFigures';
import { buildHeatmap, rateAmong } from './heatmap';
import { createWritingHistory, getChartAxisLabel, shouldShowChartAxisLabel } from './historyBuckets';

/**
 * The path under which `wrote` stores the history and from which `analyse` reads it; both must use
 * the same one.
 */
const KEY = '/library/lorewick.db';

/** Stores a writing history with the words, minutes and sessions of each day. */
function wrote(days: Record<string, readonly [words: number, minutes?: number, sessions?: number]>): void {
  // Picks one of the three figures for all days. A missing figure or a 0 gets no entry, so `[0,
  // 20]` makes a day with minutes that is absent from the word counts.
  const map = (at: 0 | 1 | 2) =>
    Object.fromEntries(
      Object.entries(days).flatMap(([day, figures]) => (figures[at] ? [[day, figures[at]]] : [])),
    );
  const writingHistory = {
    dateKey: '2000-01-01',
    dailyWordCounts: map(0),
    dailyWritingMinutes: map(1),
    dailySessionCounts: map(2),
  };
  // Replaces what was stored before, so a second call within a test starts a new history and does
  // not add to the first.
  localStorage.setItem(storageKey(KEY), JSON.stringify({ writingHistory }));
}

/**
 * Sets the zone first, because a time without an offset is read as local time by `new Date`. In
 * the other order the same text would mean another moment.
 */
function at(time: string, zone = 'UTC'): void {
  vi.stubEnv('TZ', zone);
  vi.setSystemTime(new Date(time));
}

/**
 * A minimal record whose title equals its id, so that expected titles can be read off the list.
 * `fields` comes last and overrides the defaults.
 */
const document = (id: string, type: string, fields: Partial<DocumentRecord> = {}) =>
  ({
    id,
    type,
    title: id,
    parentId: null,
    wordCount: 0,
    sortOrder: 0,
    createdAt: '',
    ...fields,
  }) as DocumentRecord;

/**
 * The analytics of the history at `KEY`, without a style profile or graph. Zone and clock must be
 * set before, as the figures depend on today.
 */
const analyse = (documents: readonly DocumentRecord[] = []) =>
  computeWritingAnalytics({
    documents,
    styleProfile: null,
    terms: { manuscript: 'Book', chapter: 'Chapter' },
    graphSnapshot: null,
    databasePath: KEY,
    dateLocale: 'en-US',
  });

// An empty storage keeps the history of one test out of the next, and the fake clock is what `at`
// then sets.
beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
});
// Gives back the real zone and clock, as both are shared by the tests in this process.
afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

describe('the days count by the calendar of the place', () => {
  // Each amount fills its own decimal place, so a sum shows which days went into it: 4320 is 20 +
  // 300 + 4000, without the Sunday before and the Monday after.
  const days = {
    '2025-12-28': 1,
    '2025-12-31': 20,
    '2026-01-01': 300,
    '2026-01-04': 4000,
    '2026-01-05': 50_000,
  };
  // Each case names only the figures that matter to it. Together they cross the borders of day,
  // week, month and year, with weeks beginning on Monday.
  test.each<[string, string, string, Partial<ReturnType<typeof analyse>['daily']>]>([
    [
      'on a Sunday evening',
      '2026-01-04T23:59:00',
      'Europe/Athens',
      { wordsToday: 4000, wordsThisWeek: 4320 },
    ],
    [
      'a minute later, on Monday',
      '2026-01-05T00:00:00',
      'Europe/Athens',
      { wordsToday: 50_000, wordsYesterday: 4000, wordsThisWeek: 50_000, wordsThisMonth: 54_300 },
    ],
    [
      'on New Year’s Eve',
      '2025-12-31T23:59:00',
      'America/New_York',
      { wordsToday: 20, wordsThisMonth: 21, wordsThisYear: 21 },
    ],
    [
      'on New Year’s Day',
      '2026-01-01T00:00:00',
      'America/New_York',
      { wordsToday: 300, wordsYesterday: 20, wordsThisWeek: 320, wordsThisMonth: 300, wordsThisYear: 300 },
    ],
    // The same moment as in the previous case, in another time zone.
    [
      'on the other side of the date line',
      '2026-01-01T18:00:00',
      'Pacific/Auckland',
      { wordsToday: 300, wordsYesterday: 20 },
    ],
  ])('%s', (_, time, zone, expected) => {
    wrote(Object.fromEntries(Object.entries(days).map(([day, words]) => [day, [words]])));
    at(time, zone);
    expect(analyse().daily).toMatchObject(expected);
  });

  // Clocks change at midnight in Havana: one day begins at 01:00, another has midnight twice.
  test.each([
    ['2026-03-08', 'America/Havana'],
    ['2026-11-01', 'America/Havana'],
    ['2026-03-29', 'Europe/Athens'],
    ['2026-10-25', 'Europe/Athens'],
  ])('no day is lost or doubled where the clocks change: %s in %s', (change, zone) => {
    // Noon is far enough from the change of the clocks to fix the date; the five days around it
    // are then derived with `addDays`.
    at(`${change}T12:00:00`, zone);
    const around = [-2, -1, 0, 1, 2].map((days) => getLocalDateKey(addDays(new Date(), days)));
    wrote(Object.fromEntries(around.map((day) => [day, [100]])));
    // Half an hour after midnight, two days after the change. Counting back in steps of 24 hours
    // from here could land on the wrong date, since one of the days in between has 23 or 25 hours.
    at(`${around[4]}T00:30:00`, zone);
    const { heatmap, current } = analyse().streaks;
    expect(current).toBe(5);
    expect(heatmap).toHaveLength(182);
    // A repeated day would make the set smaller than the list, even though the length is right.
    expect(new Set(heatmap.map(({ dateKey }) => dateKey)).size).toBe(182);
    // The sixth cell from the end is the day before the first entry. Its 0 shows that the five
    // days were not shifted.
    expect(heatmap.slice(-6).map(({ words }) => words)).toEqual([0, 100, 100, 100, 100, 100]);
    const buckets = createWritingHistory(KEY).getWritingHistoryBuckets('day', 'en-US');
    expect(buckets.slice(-5).map(({ key }) => key)).toEqual(around);
  });
});

describe('the history in buckets', () => {
  // Joins key, label and words into one text, so that a case can describe a whole bucket in a
  // line.
  const keys = (period: 'day' | 'week' | 'month' | 'year') =>
    createWritingHistory(KEY)
      .getWritingHistoryBuckets(period, 'en-US')
      .map(({ key, label, words }) => `${key} | ${label} | ${words}`);

  // Days, weeks and months run from the oldest bucket to the present one and include empty ones.
  // Years run the other way and number only three, as nothing was written in 2024.
  test.each<[string, Parameters<typeof keys>[0], number, string, string]>([
    ['2026-01-04T23:59:00', 'day', 30, '2025-12-06 | Sat, Dec 6 | 0', '2026-01-04 | Sun, Jan 4 | 7'],
    [
      '2026-01-04T23:59:00',
      'week',
      12,
      '2025-10-13:2025-10-19 | Oct 13 – Oct 19 | 0',
      '2025-12-29:2026-01-04 | Dec 29 – Jan 4 | 67',
    ],
    [
      '2026-01-05T00:00:00',
      'week',
      12,
      '2025-10-20:2025-10-26 | Oct 20 – Oct 26 | 0',
      '2026-01-05:2026-01-11 | Jan 5 – Jan 11 | 0',
    ],
    // Counting months back from the 31st must not skip the months that have no 31st.
    ['2026-03-31T12:00:00', 'month', 12, '2025-04 | April 2025 | 0', '2026-03 | March 2026 | 0'],
    ['2026-03-31T12:00:00', 'year', 3, '2026 | 2026 | 7', '2023 | 2023 | 500'],
  ])('%s by %s', (time, period, count, first, last) => {
    // The 60 and the 7 words fall into the same week but into different years: the week from
    // December 29 adds up to 67, while the bucket of 2026 holds 7.
    wrote({ '2023-12-31': [500], '2025-12-31': [60], '2026-01-04': [7, 3] });
    at(time, 'Europe/Athens');
    const found = keys(period);
    // Compared as one list, so a failure shows the number of buckets together with both ends.
    expect([found.length, found[0], found.at(-1)]).toEqual([count, first, last]);
  });

  test('are summed up, the first of equals being the best', () => {
    // The middle day has minutes but no words. It counts for the average, 1200 words over 3 days
    // being 400, yet it breaks the streak, which is therefore 1.
    wrote({ '2026-01-02': [600, 10], '2026-01-03': [0, 20], '2026-01-04': [600] });
    at('2026-01-04T12:00:00');
    const history = createWritingHistory(KEY);
    const summary = history.getWritingHistorySummary(history.getWritingHistoryBuckets('day', 'en-US'));
    expect(summary).toMatchObject({
      totalWords: 1200,
      totalMinutes: 30,
      averageWords: 400,
      streak: 1,
      wordsToday: 600,
    });
    // Both written days have 600 words, and the earlier one is expected.
    expect(summary.bestBucket?.key).toBe('2026-01-02');
    expect(history.getWritingHistorySummary([])).toMatchObject({ averageWords: 0, bestBucket: null });
  });

  test('have room for their labels', () => {
    // Returns the indexes that get a label.
    const labels = (period: 'day' | 'week' | 'month', count: number) =>
      Array.from({ length: count }, (_, index) => index).filter((index) =>
        shouldShowChartAxisLabel(index, period, count),
      );
    // Every third day is labelled and the last one in addition, although 29 is not a multiple of
    // 3. Weeks do the same in steps of two, and months have room for all labels.
    expect(labels('day', 30)).toEqual([0, 3, 6, 9, 12, 15, 18, 21, 24, 27, 29]);
    expect(labels('week', 12)).toEqual([0, 2, 4, 6, 8, 10, 11]);
    expect(labels('month', 12)).toHaveLength(12);
    // Only the start date and the label matter for the axis. The label is an unlikely word, so the
    // result shows that years take it as it is while the other periods format the date.
    const bucket = { key: '', label: 'whole', words: 0, minutes: 0, startDate: '2026-03-02', endDate: '' };
    const axis = (['day', 'week', 'month', 'year'] as const).map((period) =>
      getChartAxisLabel(bucket, period, 'en-US'),
    );
    expect(axis).toEqual(['2', '3/2', 'Mar', 'whole']);
  });
});

describe('the calendar of activity', () => {
  // Each case gives the first day and the number of cells. The entry of January 2025 has only a
  // session, neither words nor minutes, so it must not extend the calendar beyond August 20. The
  // last case contains one leap day, hence 1826 and not 1825.
  test.each<[string, Record<string, readonly [number, number?, number?]>, string, number]>([
    ['half a year at least', {}, '2025-12-17', 182],
    [
      'back to the first day with minutes',
      { '2025-08-20': [0, 5], '2025-01-01': [0, 0, 1] },
      '2025-08-20',
      301,
    ],
    ['five years at most', { '2020-01-01': [5] }, '2021-06-17', 1826],
  ])('reaches %s', (_, days, first, count) => {
    wrote(days);
    at('2026-06-16T08:00:00', 'Europe/Athens');
    // The last cell must be today, whatever the length of the history.
    const cells = buildHeatmap(KEY);
    expect([cells[0]?.dateKey, cells.at(-1)?.dateKey, cells.length]).toEqual([first, '2026-06-16', count]);
  });

  // Levels are relative to the other days: equal amounts share a level, the highest amount gets 4
  // even if it is the only one, and 0 words always stay at level 0.
  test.each([
    [
      [10, 20, 30, 40],
      [1, 2, 3, 4],
    ],
    [
      [100, 100, 300],
      [2, 2, 4],
    ],
    [
      [7, 0],
      [4, 0],
    ],
  ])('rates %j as %j', (words, levels) => {
    // `rateAmong` takes the whole list first and returns the function that rates a single amount.
    expect(words.map(rateAmong(words))).toEqual(levels);
  });
});

describe('books', () => {
  // Holds traps for the sums: a count on the book itself that must be ignored, chapters nested in
  // a part, one of them with a scene type, an empty chapter, a newsletter with a long issue, and a
  // note with a goal of its own.
  const documents = [
    document('b', 'manuscript', { wordGoal: 50_000, wordCount: 999_999 }),
    document('one', 'chapter', { parentId: 'b', wordCount: 1500, wordGoal: 2000 }),
    document('part', 'part', { parentId: 'b', sortOrder: 1 }),
    document('two', 'chapter', { parentId: 'part', wordCount: 500, sceneType: 'action' as never }),
    document('three', 'chapter', { parentId: 'part', wordCount: 500 }),
    document('empty', 'chapter', { parentId: 'b', sortOrder: 2 }),
    document('letters', 'manuscript', { manuscriptKind: 'newsletter' as never, wordGoal: 10 }),
    document('issue', 'chapter', { parentId: 'letters', wordCount: 70_000, wordGoal: 10 }),
    document('a', 'manuscript', { wordGoal: 100 }),
    document('note', 'note', { wordCount: 5, wordGoal: 10 }),
  ];

  test('count with the chapters inside their parts, newsletters don’t', () => {
    // Two days of 1000 words give the average for the estimate at the end of this test.
    wrote({ '2026-01-02': [1000], '2026-01-04': [1000] });
    at('2026-01-04T12:00:00');
    const figures = analyse(documents);
    // The words are 1500 + 500 + 500, and 3 of 4 chapters have text, hence 75 percent. The goal
    // figures belong to the empty book, the first in the list of goals, so 0 percent is done and
    // 100 words remain.
    expect(figures.progress).toEqual({
      manuscriptWords: 2500,
      estimatedCharacters: 13_750,
      estimatedPages: 10,
      chaptersCompleted: 3,
      scenesCompleted: 1,
      manuscripts: 2,
      draftCompletionPercent: 75,
      goalProgressPercent: 0,
      wordsRemainingUntilGoal: 100,
    });
    // The empty chapter is left out of the average: 2500 / 3 rounds to 833. Two chapters are
    // equally short, and the first is named.
    expect(figures.manuscript).toMatchObject({
      averageChapterLength: 833,
      longestChapter: { title: 'one', words: 1500 },
      shortestChapter: { title: 'two', words: 500 },
    });
    // 100 remaining words at 1000 a day are a tenth of a day, rounded up.
    expect(figures.estimatedFinishDays).toBe(1);
    // Here the empty chapter does count, so the first book has 4. Its 2500 of 50,000 words are 5
    // percent.
    expect(buildLivingBookshelfBooks(documents)).toEqual([
      { id: 'b', title: 'b', words: 2500, chapters: 4, goalPercent: 5 },
      { id: 'a', title: 'a', words: 0, chapters: 0, goalPercent: 0 },
    ]);
  });

  test('show their goals before those of chapters', () => {
    // The order matters beyond the display, because the progress figures use the first goal. The
    // newsletter, its issue and the note have goals too but must not appear.
    const goals = getWritingGoalProgress(documents, { manuscript: 'Book', chapter: 'Chapter' });
    expect(goals.map(({ document: { id }, currentWords, label }) => [id, currentWords, label])).toEqual([
      ['a', 0, 'Book'],
      ['b', 2500, 'Book'],
      ['one', 1500, 'Chapter'],
    ]);
  });
});

test('a new workspace has no figures, and nothing is said of them', () => {
  // The 16th of the month explains the 16 skipped days expected below.
  at('2026-06-16T08:00:00');
  // The calendar is checked apart from the rest, since it has a cell for each day even without a
  // history.
  const { heatmap, ...streaks } = analyse().streaks;
  expect(streaks).toEqual({ current: 0, longest: 0, daysWrittenThisMonth: 0, daysSkippedThisMonth: 16 });
  expect(heatmap.every(({ level }) => level === 0)).toBe(true);
  const { daily, productivity, habits, graph, insights, progress, estimatedFinishDays } = analyse();
  // Without figures there must be no insights, or the page would praise an average of zero.
  expect({ insights, graph, estimatedFinishDays }).toEqual({
    insights: [],
    graph: null,
    estimatedFinishDays: null,
  });
  // Null and not 0, as there is nothing of which a percentage could be taken.
  expect(progress).toMatchObject({
    draftCompletionPercent: null,
    goalProgressPercent: null,
    wordsRemainingUntilGoal: null,
  });
  expect(daily).toMatchObject({
    averageWordsPerDay: 0,
    bestWritingDay: null,
    longestWritingSessionMinutes: 0,
  });
  // These would be divisions by zero or the extremes of an empty list if they were not null.
  expect(productivity).toMatchObject({
    averageWordsPerMinute: null,
    fastestWordsPerMinute: null,
    slowestSessionMinutes: null,
    averageSessionMinutes: null,
  });
  expect(habits).toMatchObject({
    mostProductiveWeekday: null,
    sharePercent: 0,
    productivityMultiplier: null,
  });
});

test('habits and speed come from days that say something about them', () => {
  // Two Mondays with 600 words. On Tuesday 900 words in 3 minutes, i.e. pasted. On Wednesday 500 in 5 minutes.
  wrote({
    '2026-01-05': [600, 60, 2],
    '2026-01-12': [600, 30],
    '2026-01-06': [900, 3],
    '2026-01-07': [500, 5],
  });
  at('2026-01-12T12:00:00');
  const { habits, productivity, daily, insights } = analyse();
  // Monday wins with 1200 of 2600 words, which is 46 percent. Tuesday and Wednesday average 700,
  // so Monday's 600 a day give a multiplier of only 0.9.
  expect(habits).toEqual({
    mostProductiveWeekdayIndex: 1,
    mostProductiveWeekday: 'Monday',
    totalWords: 1200,
    writingDays: 2,
    averageWordsPerDay: 600,
    sharePercent: 46,
    productivityMultiplier: 0.9,
  });
  // 2600 words in 98 minutes are 26.5 a minute. Tuesday's 300 a minute are ignored, which leaves
  // Wednesday's 100 as the fastest. Only one day has a stored number of sessions, 2, and the other
  // three count as one each: 98 / 5 rounds to 20.
  expect(productivity).toEqual({
    averageWordsPerMinute: 26.5,
    fastestWordsPerMinute: 100,
    slowestSessionMinutes: 3,
    averageSessionMinutes: 20,
    totalWritingMinutes: 98,
    totalSessions: 5,
  });
  // The limit on minutes applies to speed alone; Tuesday is still the best day by words.
  expect(daily.bestWritingDay).toEqual({ dateKey: '2026-01-06', words: 900 });
  // Monday has the most words but is below the others' average, so nothing is said about the
  // weekday.
  expect(insights.map(({ key }) => key)).toEqual(['avgWritingDay']);
  // With 400 words on Tuesday, Monday's 600 a day are 1.5 times as much, and the insight about the
  // weekday appears.
  wrote({ '2026-01-05': [600, 60], '2026-01-12': [600, 30], '2026-01-06': [400, 30] });
  expect(analyse().insights.map(({ key }) => key)).toEqual(['weekday', 'avgWritingDay']);
});

// The second case has no daily goal, and its null must still lead to a usable score.
test.each([
  [{ wordsToday: 250, dailyGoalWords: 500, currentStreak: 3 }, 63],
  [{ wordsToday: 10, dailyGoalWords: null, currentStreak: 10 }, 80],
  [{ wordsToday: 0, dailyGoalWords: 500, currentStreak: 0 }, 0],
])('%j scores %i', (input, score) => expect(computeWritingScore(input)).toBe(score));

test('the graph names whoever is most connected', () => {
  // Each letter of `nodes` becomes a node, labelled with its capital, and each edge is a text of
  // two letters, source and target: "ab" connects a with b.
  const snapshot = (nodes: string, ...edges: string[]) =>
    ({
      nodes: [...nodes].map((id) => ({ id, label: id.toUpperCase() })),
      edges: edges.map(([sourceId, targetId]) => ({ sourceId, targetId })),
    }) as GraphSnapshot;
  // No nodes at all give null, unlike nodes without edges, which are tested last.
  expect(computeGraphStats(snapshot(''))).toBeNull();
  // b lies on both edges and d on none. An edge counts at both of its ends, so 2 edges make 4
  // connections for 4 nodes, an average of 1.
  expect(computeGraphStats(snapshot('abcd', 'ab', 'bc'))).toEqual({
    totalNodes: 4,
    totalConnections: 2,
    mostConnectedLabel: 'B',
    orphanNodes: 1,
    averageConnectionsPerNode: 1,
  });
  // Without edges nobody is the most connected, so there is no name and not simply the first
  // node's.
  expect(computeGraphStats(snapshot('ab'))).toMatchObject({ mostConnectedLabel: null, orphanNodes: 2 });
});
