/** Groups the days of the activity calendar into weeks, months and years. */
import { getLocalDateKey } from '../../session/dates';
import { type ActivityLevel, type HeatmapCell, rateAmong } from './heatmap';

type Cells = readonly HeatmapCell[];

interface MonthTotal {
  /** 1 to 12. */
  month: number;
  words: number;
  level: ActivityLevel;
}

interface YearTotal {
  year: number;
  words: number;
}

const sumWords = (cells: Cells): number => cells.reduce((sum, { words }) => sum + words, 0);

const monthKey = (year: number, month: number): string =>
  getLocalDateKey(new Date(year, month - 1, 1, 12)).slice(0, 7);

/** Weeks from Monday to Sunday; null where a week reaches into another month. */
export function buildMonthWeeks(cells: Cells, year: number, month: number): (HeatmapCell | null)[][] {
  const known = new Map(cells.map((cell) => [cell.dateKey, cell]));
  const emptyDays = (new Date(year, month - 1, 1, 12).getDay() + 6) % 7;
  const dayCount = new Date(year, month, 0, 12).getDate();
  const slots = Array.from({ length: Math.ceil((emptyDays + dayCount) / 7) * 7 }, (_, slot) => {
    const day = slot - emptyDays + 1;
    if (day < 1 || day > dayCount) return null;
    const dateKey = `${monthKey(year, month)}-${String(day).padStart(2, '0')}`;
    return known.get(dateKey) ?? { dateKey, words: 0, level: 0 as const };
  });
  return Array.from({ length: slots.length / 7 }, (_, week) => slots.slice(week * 7, week * 7 + 7));
}

/** The words of each month from January to December. Levels compare a month with the others of the year. */
export function aggregateMonthTotals(cells: Cells, year: number): MonthTotal[] {
  const totals = Array.from({ length: 12 }, (_, at) =>
    sumWords(cells.filter(({ dateKey }) => dateKey.startsWith(monthKey(year, at + 1)))),
  );
  const rate = rateAmong(totals);
  return totals.map((words, at) => ({ month: at + 1, words, level: rate(words) }));
}

export function aggregateYearTotals(cells: Cells): YearTotal[] {
  const totals = new Map<number, number>();
  for (const { dateKey, words } of cells) {
    const year = Number(dateKey.slice(0, 4));
    totals.set(year, (totals.get(year) ?? 0) + words);
  }
  return [...totals].map(([year, words]) => ({ year, words })).sort((left, right) => left.year - right.year);
}
