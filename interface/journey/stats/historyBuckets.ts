/*
 * Divides the recorded writing into days, weeks, months or years and adds up the words and minutes
 * of each, for a chart and its summary. The chosen period picks a set of rules that first yields
 * the date ranges; each range then gives one bucket its key, label and sums. The summary works on
 * the buckets handed to it, but takes the streak and today's figures straight from the session.
 * The axis helpers at the end thin out and shorten the labels.
 */
import { addDays, getLocalDateKey, parseLocalDateKey, startOfWeek } from '../../session/dates';
import { openHistory } from './openHistory';

export const PERIODS = ['day', 'week', 'month', 'year'] as const;
export type WritingHistoryPeriod = (typeof PERIODS)[number];

export interface WritingHistoryBucket {
  key: string;
  label: string;
  words: number;
  minutes: number;
  /** The first and the last day of the bucket, which is a day, week, month or year. */
  startDate: string;
  endDate: string;
}

interface WritingHistorySummary {
  totalWords: number;
  totalMinutes: number;
  /** The average number of words in buckets that aren't empty. */
  averageWords: number;
  streak: number;
  /**
   * Null if no bucket has words or minutes. The first of equal buckets in the list wins, which
   * among years is the newest.
   */
  bestBucket: WritingHistoryBucket | null;
  wordsToday: number;
  minutesToday: number;
}

/**
 * Both days belong to the range, so a single day has the same start and end.
 */
type Range = readonly [start: Date, end: Date];

interface PeriodRules {
  /**
   * The fixed-length periods ignore `writtenDays`; only the years are derived from it.
   */
  ranges(today: Date, writtenDays: readonly string[]): Range[];
  key(startDate: string, endDate: string): string;
  label(range: Range, dateLocale: string): string;
}

/** The last `count` days, weeks or months, ending with the current one. */
const latest = (count: number, range: (ago: number) => Range): Range[] =>
  Array.from({ length: count }, (_, at) => range(count - 1 - at));
const write = (date: Date, dateLocale: string, fields: Intl.DateTimeFormatOptions) =>
  date.toLocaleDateString(dateLocale, fields);

const RULES: Readonly<Record<WritingHistoryPeriod, PeriodRules>> = {
  day: {
    ranges: (today) =>
      latest(30, (ago) => {
        const day = addDays(today, -ago);
        return [day, day];
      }),
    key: (startDate) => startDate,
    label: ([day], dateLocale) =>
      write(day, dateLocale, { weekday: 'short', month: 'short', day: 'numeric' }),
  },
  week: {
    ranges: (today) =>
      latest(12, (ago) => {
        const monday = addDays(startOfWeek(today), -7 * ago);
        return [monday, addDays(monday, 6)];
      }),
    key: (startDate, endDate) => `${startDate}:${endDate}`,
    label: (range, dateLocale) =>
      range.map((day) => write(day, dateLocale, { month: 'short', day: 'numeric' })).join(' – '),
  },
  month: {
    ranges: (today) =>
      latest(12, (ago) => {
        // The month index may be negative, and the Date constructor then carries it into the year
        // before: in March (2), five months ago is -3, which is October of last year.
        const [year, month] = [today.getFullYear(), today.getMonth() - ago];
        // Day 0 of the following month is the last day of this one, whatever its length. Noon
        // leaves room on both sides, so that a clock change can't shift the date.
        return [new Date(year, month, 1, 12), new Date(year, month + 1, 0, 12)];
      }),
    key: (startDate) => startDate.slice(0, 7),
    label: ([day], dateLocale) => write(day, dateLocale, { month: 'long', year: 'numeric' }),
  },
  year: {
    // The set leaves one entry for each year, and four-digit strings sort like numbers. Without
    // written days there are no buckets at all. The current year also runs to December 31.
    ranges: (_, writtenDays) =>
      [...new Set(writtenDays.map((day) => day.slice(0, 4)))]
        .sort()
        .reverse()
        .map((year) => [new Date(Number(year), 0, 1, 12), new Date(Number(year), 11, 31, 12)]),
    key: (startDate) => startDate.slice(0, 4),
    label: ([day]) => getLocalDateKey(day).slice(0, 4),
  },
};

export function createWritingHistory(databasePath?: string | null) {
  const session = openHistory(databasePath);
  return {
    /** From the oldest to the newest, but years the other way round. Past years without records are left out. */
    getWritingHistoryBuckets(period: WritingHistoryPeriod, dateLocale: string): WritingHistoryBucket[] {
      const { ranges, key, label } = RULES[period];
      const writtenDays = session.getAllDailyWritingStats().map(({ dateKey }) => dateKey);
      return ranges(new Date(), writtenDays).map((range) => {
        const [startDate, endDate] = [getLocalDateKey(range[0]), getLocalDateKey(range[1])];
        return {
          key: key(startDate, endDate),
          label: label(range, dateLocale),
          words: session.sumWordsInRange(...range),
          minutes: session.sumMinutesInRange(...range),
          startDate,
          endDate,
        };
      });
    },

    getWritingHistorySummary(buckets: readonly WritingHistoryBucket[]): WritingHistorySummary {
      // Empty buckets must not lower the average: 300, 0 and 500 words give 800 / 2 = 400.
      const active = buckets.filter(({ words, minutes }) => words > 0 || minutes > 0);
      const totalWords = active.reduce((sum, { words }) => sum + words, 0);
      return {
        totalWords,
        totalMinutes: active.reduce((sum, { minutes }) => sum + minutes, 0),
        averageWords: active.length > 0 ? Math.round(totalWords / active.length) : 0,
        streak: session.getWritingStreakFromSession(),
        bestBucket: active.reduce<WritingHistoryBucket | null>(
          (best, bucket) => (best && best.words >= bucket.words ? best : bucket),
          null,
        ),
        wordsToday: session.getWordsWrittenToday(),
        minutesToday: session.getWritingMinutesToday(),
      };
    },
  };
}

/**
 * Years have no entry, so their axis shows the full label, which is short already.
 */
const AXIS_FIELDS: Readonly<Partial<Record<WritingHistoryPeriod, Intl.DateTimeFormatOptions>>> = {
  day: { day: 'numeric' },
  week: { month: 'numeric', day: 'numeric' },
  month: { month: 'short' },
};

/** The short label under a bar of the chart. */
export function getChartAxisLabel(
  { startDate, label }: WritingHistoryBucket,
  period: WritingHistoryPeriod,
  dateLocale: string,
): string {
  const day = parseLocalDateKey(startDate);
  const fields = AXIS_FIELDS[period];
  return day && fields ? write(day, dateLocale, fields) : label;
}

/** With many bars, only some of them get an axis label, always including the last one. */
export function shouldShowChartAxisLabel(
  index: number,
  period: WritingHistoryPeriod,
  count: number,
): boolean {
  // The first bar has index 0 and is labelled too. Thirty days with a step of 3 label 0, 3, … 27
  // and then 29, the last.
  return index % axisStep(period, count) === 0 || index === count - 1;
}

function axisStep(period: WritingHistoryPeriod, count: number): number {
  // This has to come before the check for 14, which would also match thirty days and return 2.
  if (period === 'day' && count > 20) return 3;
  if (period === 'day' && count > 14) return 2;
  return period === 'week' && count > 8 ? 2 : 1;
}
