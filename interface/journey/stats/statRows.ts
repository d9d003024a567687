/** The formatted figures of each section of the statistics page. An em dash replaces figures that don't exist yet. */
import type { Translator } from '../../i18n';
import { formatWritingDuration, parseLocalDateKey } from '../../session/dates';
import type { WritingAnalytics } from './analytics';

/** The label's text key is "pages.writingStats.stats.<key>". */
export type StatRow = readonly [key: string, value: string];

/**
 * Undefined comes from optional chaining, as when there is no graph or no longest chapter.
 */
type Figure = number | null | undefined;
const NOTHING = '—';
/**
 * Wraps a formatter so that it only ever receives a real number. The test is for null and
 * undefined rather than falsiness, so a zero is still written as "0" and not as a dash.
 */
const unlessMissing =
  (write: (figure: number) => string) =>
  (figure: Figure): string =>
    figure === null || figure === undefined ? NOTHING : write(figure);

/**
 * Gives one list of rows for each section, in the order written here. Numbers are turned into text
 * by the small formatters below, which all share the handling of missing figures, so a new row
 * should go through one of them too.
 */
export function createStatRows(analytics: WritingAnalytics, t: Translator, dateLocale: string) {
  const { progress, daily, streaks, productivity, manuscript, vocabulary, habits, graph, goals } = analytics;
  const count = unlessMissing((figure) => figure.toLocaleString(dateLocale));
  // The minimum of one digit keeps whole numbers in line with the rest: in English, 12 becomes
  // "12.0" and 12.34 becomes "12.3".
  const toOneDecimal = unlessMissing((figure) =>
    figure.toLocaleString(dateLocale, { minimumFractionDigits: 1, maximumFractionDigits: 1 }),
  );
  // Expects a figure from 0 to 100 rather than a fraction: 45 becomes "45%", but 0.45 would become
  // "0.45%".
  const percent = unlessMissing((figure) => `${figure}%`);
  const duration = unlessMissing((minutes) => formatWritingDuration(minutes, dateLocale));
  // The value is formatted before it goes into the translated text, so it has the separators of
  // the locale. A missing speed gives a bare dash, without the unit.
  const speed = unlessMissing((value) => t('pages.writingStats.wpm', { value: count(value) }));
  // A streak of 0 days becomes null and so a dash, unlike the other counts, where 0 is shown as a
  // figure.
  const streak = (days: number) => count(days || null);
  const bestDay = () => {
    // Without a best day there is neither a count nor a date to fill in, so the whole sentence
    // gives way to the dash.
    if (!daily.bestWritingDay) return NOTHING;
    const { dateKey, words } = daily.bestWritingDay;
    // A key that can't be parsed leaves the date undefined, and the text below then shows the raw
    // key instead.
    const date = parseLocalDateKey(dateKey)?.toLocaleDateString(dateLocale, {
      month: 'short',
      day: 'numeric',
      year: 'numeric',
    });
    return t('pages.writingStats.bestWritingDayValue', { words: count(words), date: date ?? dateKey });
  };

  // `satisfies` checks that every section is a list of key and value pairs, yet keeps the section
  // names in the inferred type. An annotation with Record would allow any string as a section.
  return {
    progress: [
      ['manuscriptWords', count(progress.manuscriptWords)],
      ['characters', count(progress.estimatedCharacters)],
      ['pages', count(progress.estimatedPages)],
      ['chaptersCompleted', count(progress.chaptersCompleted)],
      ['scenesCompleted', count(progress.scenesCompleted)],
      ['manuscripts', count(progress.manuscripts)],
      ['draftCompletion', percent(progress.draftCompletionPercent)],
      // The overall progress is left out if there are word goals: the page then lists the progress of each goal.
      ...(goals.length > 0
        ? []
        : ([
            ['goalProgress', percent(progress.goalProgressPercent)],
            ['wordsRemaining', count(progress.wordsRemainingUntilGoal)],
          ] as const)),
    ],
    daily: [
      ['wordsToday', count(daily.wordsToday)],
      ['wordsYesterday', count(daily.wordsYesterday)],
      ['wordsThisWeek', count(daily.wordsThisWeek)],
      ['wordsThisMonth', count(daily.wordsThisMonth)],
      ['wordsThisYear', count(daily.wordsThisYear)],
      ['avgWordsPerDay', count(daily.averageWordsPerDay)],
      ['avgWordsPerSession', count(daily.averageWordsPerSession)],
      ['bestWritingDay', bestDay()],
      ['longestSession', duration(daily.longestWritingSessionMinutes)],
      ['sessions', count(daily.writingSessions)],
    ],
    streaks: [
      ['currentStreak', streak(streaks.current)],
      ['longestStreak', streak(streaks.longest)],
      ['daysWrittenMonth', count(streaks.daysWrittenThisMonth)],
      ['daysSkippedMonth', count(streaks.daysSkippedThisMonth)],
    ],
    productivity: [
      ['avgSpeed', speed(productivity.averageWordsPerMinute)],
      ['fastestSpeed', speed(productivity.fastestWordsPerMinute)],
      ['slowestSession', duration(productivity.slowestSessionMinutes)],
      ['avgSessionLength', duration(productivity.averageSessionMinutes)],
      ['totalTime', duration(productivity.totalWritingMinutes)],
      ['sessions', count(productivity.totalSessions)],
    ],
    manuscript: [
      ['totalChapters', count(manuscript.totalChapters)],
      ['avgChapterLength', count(manuscript.averageChapterLength)],
      ['longestChapter', count(manuscript.longestChapter?.words)],
      ['shortestChapter', count(manuscript.shortestChapter?.words)],
      ['avgSceneLength', count(manuscript.averageSceneLength)],
      ['sceneCount', count(manuscript.sceneCount)],
    ],
    vocabulary: [
      ['uniqueWords', count(vocabulary.uniqueWords)],
      ['avgSentenceLength', toOneDecimal(vocabulary.averageSentenceLength)],
      [
        'avgParagraphLength',
        unlessMissing((words) => count(Math.round(words)))(vocabulary.averageParagraphLength),
      ],
      ['sentences', count(vocabulary.sentenceCount)],
      ['paragraphs', count(vocabulary.paragraphCount)],
    ],
    habits: habits.mostProductiveWeekday
      ? [
          ['mostProductiveDay', habits.mostProductiveWeekday],
          ['habitsWeekdayTotalWords', count(habits.totalWords)],
          ['habitsWeekdayAvgWords', count(habits.averageWordsPerDay)],
          ['habitsWeekdayWritingDays', count(habits.writingDays)],
          ['habitsWeekdayShare', percent(habits.sharePercent)],
        ]
      : [['mostProductiveDay', NOTHING]],
    graph: [
      ['graphNodes', count(graph?.totalNodes)],
      ['graphConnections', count(graph?.totalConnections)],
      ['graphMostConnected', graph?.mostConnectedLabel ?? NOTHING],
      ['graphOrphans', count(graph?.orphanNodes)],
      ['graphAvgConnections', count(graph?.averageConnectionsPerNode)],
    ],
  } satisfies Record<string, StatRow[]>;
}

/**
 * Derived from the function, so a section added or renamed above changes this type as well.
 */
export type StatRows = ReturnType<typeof createStatRows>;
