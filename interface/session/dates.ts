/** Calendar days in the author's time zone. */

/** The day as YYYY-MM-DD. */
export function getLocalDateKey(date = new Date()): string {
  const two = (figure: number) => String(figure).padStart(2, '0');
  return `${String(date.getFullYear()).padStart(4, '0')}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
}

/** Noon of that day, so that daylight saving time can't shift it to another day. Null for a malformed key. */
export function parseLocalDateKey(dateKey: string): Date | null {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(dateKey) ?? [];
  return year ? new Date(Number(year), Number(month) - 1, Number(day), 12) : null;
}

/** `date` moved by a number of days, at the same time of day. */
export function addDays(date: Date, days: number): Date {
  const moved = new Date(date);
  moved.setDate(moved.getDate() + days);
  return moved;
}

/** Monday, 00:00, of the week that `date` is in. */
export function startOfWeek(date: Date): Date {
  const start = addDays(date, -((date.getDay() + 6) % 7));
  start.setHours(0, 0, 0, 0);
  return start;
}

const monthAndDay = new Map<string, Intl.DateTimeFormat>();

/** "Mar 4". The formats are cached: a long list would otherwise create one for each row. */
export function formatMonthAndDay(date: string, dateLocale: string): string {
  const format =
    monthAndDay.get(dateLocale) ?? new Intl.DateTimeFormat(dateLocale, { month: 'short', day: 'numeric' });
  monthAndDay.set(dateLocale, format);
  const time = Date.parse(date);
  return Number.isNaN(time) ? '' : format.format(time);
}

const WEEKDAY_LABEL_BASE_YEAR = 2023; // January 1 was a Sunday

/** The weekday's full name; index 0 is Sunday. */
export const getWeekdayLabel = (weekdayIndex: number, dateLocale: string): string =>
  new Date(Date.UTC(WEEKDAY_LABEL_BASE_YEAR, 0, 1 + weekdayIndex)).toLocaleDateString(dateLocale, {
    weekday: 'long',
    timeZone: 'UTC',
  });

/** 135 minutes as "2h 15m". */
export function formatWritingDuration(totalMinutes: number, dateLocale: string): string {
  const [hours, minutes] = [Math.floor(totalMinutes / 60), totalMinutes % 60];
  const write = (count: number, unit: 'hour' | 'minute') =>
    count.toLocaleString(dateLocale, { style: 'unit', unit, unitDisplay: 'narrow', useGrouping: false });
  if (hours <= 0) return write(Math.max(0, minutes), 'minute');
  return minutes > 0 ? `${write(hours, 'hour')} ${write(minutes, 'minute')}` : write(hours, 'hour');
}
