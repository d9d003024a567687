/*
 * Shows written words as a calendar by day, by month or by year, from one list of daily cells. A
 * single cursor, counted in months, decides which month or year is visible, and the step buttons
 * move it within the range of the cells. The three views turn the same cells into buttons and
 * report the one under the pointer or focus through shared handlers, whose text appears above the
 * calendar. The cells have to be sorted by date, because the first and the last set the limits and
 * the last is taken as today.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type CSSProperties, useMemo, useState } from 'react';
import { useLocale } from '../../i18n';
import { parseLocalDateKey } from '../../session/dates';
import { classes, IconButton, SegmentedControl } from '../../ui';
import styles from './ActivityCalendar.module.css';
import type { HeatmapCell } from './heatmap';
import { aggregateMonthTotals, aggregateYearTotals, buildMonthWeeks } from './monthsAndYears';
import { moveFocusWithArrows } from './rovingFocus';

/**
 * These values are the state of the switch and also the last part of its text keys, so a new view
 * needs a translation and a branch in the rendering.
 */
const VIEWS = ['day', 'month', 'year'] as const;
/**
 * Used for the legend. Its samples have the same data-level attribute as the days and months, so
 * they share the same styles.
 */
const LEVELS = [0, 1, 2, 3, 4] as const;
const EMPTY = '—';

/** The day, month or year that has the pointer or the focus. */
interface Hovered {
  label: string;
  words: number;
}

interface ViewProperties {
  cells: readonly HeatmapCell[];
  year: number;
  month: number;
  /** Event handlers for a button: while it is hovered or focused, its label and word count are above the calendar. */
  hoverHandlers(label: string, words: number): object;
}

/** Months since year 0, so that adding 1 also works from December to January. */
const monthNumber = (dateKey = ''): number =>
  Number(dateKey.slice(0, 4)) * 12 + Number(dateKey.slice(5, 7)) - 1;
/**
 * Undoes monthNumber: March 2026 is 2026 * 12 + 2 = 24314, which gives year 2026 and, by the
 * remainder 2 plus 1, month 3. December 2025 is 24311, and adding 1 gives January 2026.
 */
const yearOf = (month: number): number => Math.floor(month / 12);

/** The words of every day, month or year. The days come oldest first, and the last one is today. */
export function ActivityCalendar({ cells }: { cells: readonly HeatmapCell[] }) {
  const { t, dateLocale } = useLocale();
  const first = monthNumber(cells[0]?.dateKey);
  const last = monthNumber(cells.at(-1)?.dateKey);
  const [view, setView] = useState<(typeof VIEWS)[number]>('day');
  // Starts at the newest month. All views share it, so a month chosen in the day view decides the
  // year of the month view.
  const [cursor, setCursor] = useState(last);
  const [hovered, setHovered] = useState<Hovered | null>(null);
  // Comes after the hooks, which React needs in the same order in each render.
  if (cells.length === 0) return null;

  const [year, month] = [yearOf(cursor), (cursor % 12) + 1];
  // The month view shows a whole year, so it moves by 12 months. The year view shows everything
  // and has no step buttons.
  const step = view === 'day' ? 1 : 12;
  const canMove = (direction: 1 | -1) => {
    const target = cursor + direction * step;
    if (view === 'day') return first <= target && target <= last;
    // Compares years and not months, because a year counts as reachable even if the same month in
    // it has no cells. With cells from June 2025 to March 2026, going back from March 2026 aims at
    // March 2025, which is allowed.
    return yearOf(first) <= yearOf(target) && yearOf(target) <= yearOf(last);
  };
  // Limits the target to the known months, so the step to March 2025 in that case ends at June
  // 2025. Without this, switching to the day view could show a month outside the cells.
  const move = (direction: 1 | -1) => setCursor(Math.min(last, Math.max(first, cursor + direction * step)));
  // Focus does the same as the pointer, so the figures can also be read with the keyboard.
  const hoverHandlers: ViewProperties['hoverHandlers'] = (label, words) => ({
    onPointerEnter: () => setHovered({ label, words }),
    onPointerLeave: () => setHovered(null),
    onFocus: () => setHovered({ label, words }),
    onBlur: () => setHovered(null),
  });
  const shown = { cells, year, month, hoverHandlers };
  // Date counts months from 0, hence the minus 1. Noon keeps clear of clock changes around
  // midnight.
  const monthLabel = () =>
    new Date(year, month - 1, 1, 12).toLocaleDateString(dateLocale, { month: 'long', year: 'numeric' });

  return (
    <div className={styles.calendar}>
      <div className={styles.bar}>
        <p className="meta">{t('pages.writingStats.heatmapHintShort')}</p>
        <SegmentedControl
          label={t('pages.writingStats.heatmapTitle')}
          value={view}
          onChange={setView}
          options={VIEWS.map((value) => ({ value, label: t(`pages.writingStats.calendarViews.${value}`) }))}
        />
      </div>
      <div className={styles.bar}>
        {view === 'year' ? (
          <h4>{t('pages.writingStats.calendarAllYears')}</h4>
        ) : (
          <div className={styles.steps}>
            <IconButton
              icon={ChevronLeft}
              label={t('pages.writingStats.calendarPrev')}
              disabled={!canMove(-1)}
              onClick={() => move(-1)}
            />
            <h4 aria-live="polite">{view === 'day' ? monthLabel() : year}</h4>
            <IconButton
              icon={ChevronRight}
              label={t('pages.writingStats.calendarNext')}
              disabled={!canMove(1)}
              onClick={() => move(1)}
            />
          </div>
        )}
        {/* Hidden from assistive technology, because the buttons have the same text. */}
        <p aria-hidden="true" className={classes('meta', 'number')}>
          {hovered
            ? `${hovered.label} · ${describe(hovered.words)}`
            : t('pages.writingStats.heatmapHoverPrompt')}
        </p>
      </div>
      {view === 'day' && <Days {...shown} />}
      {view === 'month' && <Months {...shown} />}
      {view === 'year' && <Years {...shown} />}
      <p className={classes('meta', styles.legend)}>
        {t('pages.writingStats.heatmapLess')}
        {LEVELS.map((level) => (
          <i key={level} data-level={level} className={styles.heat} />
        ))}
        {t('pages.writingStats.heatmapMore')}
      </p>
    </div>
  );

  // A function declaration, so it can be used in the markup above it. It reads the texts and the
  // locale of this render.
  function describe(words: number): string {
    if (words <= 0) return t('pages.writingStats.heatmapNone');
    return t('pages.writingStats.heatmapMonthWords', { count: words.toLocaleString(dateLocale) });
  }
}

/**
 * One month as rows of seven days. Only one day is a tab stop, and the arrow keys move between the
 * others, so that the keyboard does not have to pass every day to leave the calendar.
 */
function Days({ cells, year, month, hoverHandlers }: ViewProperties) {
  const { dateLocale } = useLocale();
  const today = cells.at(-1)?.dateKey;
  // Each hover changes the state of the parent and draws this view again. The memo keeps the weeks
  // as long as cells, year and month are the same.
  const weeks = useMemo(() => buildMonthWeeks(cells, year, month), [cells, year, month]);
  // From Monday to Sunday: 1 January 2024 was a Monday.
  const weekdays = useMemo(
    () =>
      [1, 2, 3, 4, 5, 6, 7].map((day) => {
        const name = new Date(2024, 0, day, 12).toLocaleDateString(dateLocale, { weekday: 'narrow' });
        // The number is the key because narrow names repeat; in English, Tuesday and Thursday are
        // both "T".
        return <span key={day}>{name}</span>;
      }),
    [dateLocale],
  );
  // The format property of Intl.DateTimeFormat returns a bound function, so it can be taken off
  // the object and called alone.
  const { format } = useMemo(
    () => new Intl.DateTimeFormat(dateLocale, { weekday: 'short', month: 'short', day: 'numeric' }),
    [dateLocale],
  );
  // The tab stop is today in the current month and otherwise the first day. It stays text with two
  // digits, such as "05", because it is compared with the end of each date key.
  const entry = today && monthNumber(today) === year * 12 + month - 1 ? today.slice(8) : '01';
  return (
    <div className={styles.days}>
      <div aria-hidden="true" className={styles.week}>
        {weekdays}
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only handles the keys of the days inside. */}
      <div onKeyDown={(event) => moveFocusWithArrows(event, 7)}>
        {weeks.map((week) => (
          <div key={week.find(Boolean)?.dateKey} className={styles.week}>
            {week.map((cell, weekday) => {
              // A place in the week outside the month still needs an element, or the following
              // days would move into the wrong column. Its position serves as the key, as it has
              // no date.
              if (!cell) return <span key={`${weekday}`} />;
              const { dateKey, words, level } = cell;
              const label = format(parseLocalDateKey(dateKey) ?? undefined);
              const day = dateKey.slice(8);
              return (
                <button
                  key={dateKey}
                  type="button"
                  aria-label={`${label}: ${words}`}
                  aria-current={dateKey === today ? 'date' : undefined}
                  tabIndex={day === entry ? 0 : -1}
                  className={styles.day}
                  {...hoverHandlers(label, words)}
                >
                  {Number(day)}
                  <i data-level={level} className={styles.heat} />
                </button>
              );
            })}
          </div>
        ))}
      </div>
    </div>
  );
}

/**
 * Totals for the year of the cursor; its month plays no part. The level comes with the totals and
 * colours the sample as in the day view.
 */
function Months({ cells, year, hoverHandlers }: ViewProperties) {
  const { dateLocale } = useLocale();
  const months = useMemo(() => aggregateMonthTotals(cells, year), [cells, year]);
  return (
    <div className={styles.months}>
      {months.map(({ month, words, level }) => {
        const name = new Date(year, month - 1, 1, 12).toLocaleDateString(dateLocale, { month: 'short' });
        return (
          <button key={month} type="button" data-written={words > 0} {...hoverHandlers(name, words)}>
            {name}
            <i data-level={level} className={styles.heat} />
            <b>{words > 0 ? words.toLocaleString(dateLocale) : EMPTY}</b>
          </button>
        );
      })}
    </div>
  );
}

/**
 * Takes all cells, whatever the cursor says, and draws each year's bar relative to the year with
 * the most words.
 */
function Years({ cells, hoverHandlers }: ViewProperties) {
  const { dateLocale } = useLocale();
  const years = useMemo(() => aggregateYearTotals(cells), [cells]);
  // At least 1, so that years without words divide to 0 and not to NaN. It also gives a finite
  // number for an empty list.
  const most = Math.max(1, ...years.map(({ words }) => words));
  return (
    <div className={styles.years}>
      {years.map(({ year, words }) => {
        // A year with few words still gets a visible bar: 300 of 120,000 would round to 0 percent
        // and becomes 4. A year without words stays at 0.
        const share = Math.max(words > 0 ? 4 : 0, Math.round((words / most) * 100));
        return (
          <button key={year} type="button" {...hoverHandlers(`${year}`, words)}>
            {year}
            <i style={{ '--share': `${share}%` } as CSSProperties} />
            <b>{words > 0 ? words.toLocaleString(dateLocale) : EMPTY}</b>
          </button>
        );
      })}
    </div>
  );
}
