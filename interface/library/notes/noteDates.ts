/*
 * Words a date by its age, and gives month and day from a week on.
 */
import { getDateLocale, type Translator } from '../../i18n';
import { formatMonthAndDay } from '../../session/dates';

const DAY_MS = 86_400_000;

/** Counts periods of 24 hours, not calendar days. */
const daysSince = (date: string): number => Math.floor((Date.now() - Date.parse(date)) / DAY_MS);

const describe = (date: string, t: Translator, [today, yesterday, earlier]: [string, string, string]) => {
  // 23 hours give 0 (today), 25 give 1 (yesterday) and 167 give 6, the last count in days. A date
  // in the future is negative and reads as today.
  const days = daysSince(date);
  if (days < 1) return t(today);
  if (days === 1) return t(yesterday);
  return days < 7 ? t(earlier, { days }) : formatMonthAndDay(date, getDateLocale());
};

export const formatRelativeDate = (date: string, t: Translator): string =>
  describe(date, t, ['common.updatedToday', 'common.updatedYesterday', 'common.updatedDaysAgo']);

export const formatShortDate = (date: string, t: Translator): string =>
  describe(date, t, ['common.today', 'common.yesterday', 'common.daysAgo']);
