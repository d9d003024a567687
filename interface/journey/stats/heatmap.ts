import { addDays, getLocalDateKey, parseLocalDateKey } from '../../session/dates';
import { openHistory } from './openHistory';

/** How much was written, as shown in the calendar: from 0 for nothing to 4. */
export type ActivityLevel = 0 | 1 | 2 | 3 | 4;

export interface HeatmapCell {
  dateKey: string;
  words: number;
  level: ActivityLevel;
}

/** Rates a word count by its quartile among `amounts`, so that the levels are relative to what this author writes. */
export function rateAmong(amounts: readonly number[]): (words: number) => ActivityLevel {
  const sorted = amounts.filter((words) => words > 0).sort((left, right) => left - right);
  const reaches = (words: number, quarter: number) =>
    words >= (sorted[Math.ceil((quarter / 4) * sorted.length) - 1] ?? 0);
  return (words) => {
    if (words <= 0) return 0;
    return ([4, 3, 2] as const).find((quarter) => reaches(words, quarter)) ?? 1;
  };
}

/** Every day from the first with any writing until today: half a year at least, five years at most. */
export function buildHeatmap(databasePath?: string | null, minWeeks = 26, maxYears = 5): HeatmapCell[] {
  const days = openHistory(databasePath).getAllDailyWritingStats();
  const today = new Date();
  today.setHours(12, 0, 0, 0);
  const active = days.findLast(({ words, minutes }) => words > 0 || minutes > 0);
  const firstActive = parseLocalDateKey(active?.dateKey ?? '') ?? today;
  const start = Math.max(
    addDays(today, -maxYears * 365).getTime(),
    Math.min(addDays(today, 1 - minWeeks * 7).getTime(), firstActive.getTime()),
  );

  const wordsByDay = new Map(days.map(({ dateKey, words }) => [dateKey, words]));
  const rate = rateAmong([...wordsByDay.values()]);
  const cells: HeatmapCell[] = [];
  for (let day = new Date(start); day <= today; day = addDays(day, 1)) {
    const dateKey = getLocalDateKey(day);
    const words = wordsByDay.get(dateKey) ?? 0;
    cells.push({ dateKey, words, level: rate(words) });
  }
  return cells;
}
