import { getDateLocale, type Translator } from '../../i18n';

const DAY_MS = 86_400_000;

/** Counts days that have passed, not midnights. */
const daysSince = (date: string): number => Math.floor((Date.now() - Date.parse(date)) / DAY_MS);

const formatDay = (date: string): string =>
  new Date(date).toLocaleDateString(getDateLocale(), { month: 'short', day: 'numeric' });

const describe = (date: string, t: Translator, [today, yesterday, earlier]: [string, string, string]) => {
  const days = daysSince(date);
  if (days < 1) return t(today);
  if (days === 1) return t(yesterday);
  return days < 7 ? t(earlier, { days }) : formatDay(date);
};

export const formatRelativeDate = (date: string, t: Translator): string =>
  describe(date, t, ['common.updatedToday', 'common.updatedYesterday', 'common.updatedDaysAgo']);

export const formatShortDate = (date: string, t: Translator): string =>
  describe(date, t, ['common.today', 'common.yesterday', 'common.daysAgo']);
