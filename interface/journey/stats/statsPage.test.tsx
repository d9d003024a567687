// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StyleProfileRecord } from '../../../shared/records';
import { getTerminology } from '../../session/terminology';
import { newDocument } from '../../standIn/sample';
import { createStandIn } from '../../standIn/standIn';
import { button, click, drawPage, press, redraw } from '../../standIn/testPage';
import { AuthorJourneyProvider } from '../AuthorJourneyProvider';
import { storageKey } from '../entry';
import { JourneyMapProvider } from '../JourneyMapProvider';
import { openStatsJourneyTab } from '../statsTab';
import { aggregateMonthTotals, aggregateYearTotals, buildMonthWeeks } from './monthsAndYears';
import { readStatsSectionOpen } from './sectionOpen';
import { WritingStatsPage } from './WritingStatsPage';

/**
 * The seeded history and the provider use this same path, so the page reads the counts written in
 * `beforeEach`.
 */
const KEY = '/library/lorewick.db';
const SECTIONS = 'lorewick.stats-journey.section-open';

beforeEach(() => {
  localStorage.clear();
  // `setTimeout` isn't in the list and stays real. Only the date and intervals are moved by hand,
  // which is what lets a test pass midnight.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
  // Without a zone suffix this is local time, one minute before the day ends.
  vi.setSystemTime(new Date('2026-03-05T23:59:00'));
  // The December count makes the calendar reach back into the year before, March 4 is the best
  // day, and March 5 is today.
  const dailyWordCounts = { '2025-12-31': 40, '2026-03-04': 1234, '2026-03-05': 600 };
  localStorage.setItem(storageKey(KEY), JSON.stringify({ writingHistory: { dailyWordCounts } }));
  Object.assign(window, { lorewick: createStandIn() });
});
afterEach(() => void vi.useRealTimers());

const book = newDocument({ id: 'b', projectId: 'p', type: 'manuscript', title: 'Low Water' });

const page = (documents = [book], styleProfile: StyleProfileRecord | null = null) => (
  <AuthorJourneyProvider databasePath={KEY} documents={documents} projects={[]}>
    <JourneyMapProvider>
      <WritingStatsPage
        {...{ documents, styleProfile }}
        projects={[]}
        terms={getTerminology('novel', (key) => key)}
        projectId={null}
        databasePath={KEY}
        onOpenPlugins={() => {}}
      />
    </JourneyMapProvider>
  </AuthorJourneyProvider>
);

const text = () => document.body.textContent ?? '';
/** The value beside a label. */
const figure = (label: string) =>
  [...document.querySelectorAll('dt')].find((term) => term.textContent === label)?.nextSibling?.textContent;
/**
 * The button's text also holds a subtitle, as in 'StreaksAll writing in this workspace';
 * `firstChild` takes the title alone.
 */
const openSections = () =>
  [...document.querySelectorAll('h3 > [aria-expanded="true"] > span')].map(
    (title) => title.firstChild?.textContent,
  );

test('sections are found as they were left, whatever else is stored', async () => {
  // The remembered tab falls back to 'journey', so the statistics tab has to be chosen before
  // drawing.
  openStatsJourneyTab('stats');
  await drawPage(page());
  expect(openSections()).toEqual(['Book progress', 'Daily writing', 'Manuscript stats']);

  // The entry changes behind the page already drawn. The click must therefore add to what is
  // stored now, keep `daily` and `progress`, and drop `habits`, whose value isn't a boolean.
  localStorage.setItem(SECTIONS, '{"daily":false,"habits":"yes","progress":true}');
  await click(button('StreaksAll writing in this workspace'));
  expect(JSON.parse(localStorage.getItem(SECTIONS) ?? '')).toEqual({
    daily: false,
    progress: true,
    streaks: true,
  });
  await drawPage(page());
  // 'Manuscript stats' has no stored value and keeps its default, which is open.
  expect(openSections()).toEqual(['Book progress', 'Streaks', 'Manuscript stats']);

  // An array, invalid JSON and null all have to give the fallback. The name '0' matters: taken as
  // a record, `[true]` would answer true for it.
  for (const broken of ['[true]', '{', 'null']) {
    localStorage.setItem(SECTIONS, broken);
    expect(readStatsSectionOpen('0', false)).toBe(false);
  }
});

test('the figures follow the day, and what isn’t there yet is a dash', async () => {
  openStatsJourneyTab('stats');
  await drawPage(page());
  expect(figure('Words today')).toBe('600');
  expect(figure('Best writing day')).toBe('1,234 · Mar 4, 2026');
  // No document has a word goal yet.
  expect(figure('Goal progress')).toBe('—');

  // Two minutes lead from 23:59 to 00:01 on March 6, so the 600 words move from today to yesterday
  // without a redraw from outside.
  await act(async () => vi.advanceTimersByTime(120_000));
  expect(figure('Words today')).toBe('0');
  expect(figure('Yesterday')).toBe('600');

  await redraw(page([{ ...book, wordGoal: 5000 }]));
  // `figure` gives undefined when no label matches or nothing follows it, which is different from
  // a dash.
  expect(figure('Goal progress')).toBeUndefined();
  expect(text()).toContain('0 / 5,000');
  await redraw(page([]));
  expect(text()).toContain('Your books will appear here once you create one.');
});

test('the chart and the calendar tell their figures to keys and screen readers', async () => {
  localStorage.setItem(SECTIONS, '{"words-over-time":true,"activity-calendar":true}');
  openStatsJourneyTab('stats');
  await drawPage(page());
  const bar = button('1,234 words');
  expect(bar.getAttribute('aria-description')).toBe('Wed, Mar 4');
  // One step left is one day back, from March 5 to March 4.
  await act(async () => button('600 words').focus());
  await press('ArrowLeft');
  expect(document.activeElement).toBe(bar);

  await act(async () => button('Thu, Mar 5: 600').focus());
  // One step down is a week: March 5 becomes March 12, a day still to come that can be reached and
  // counts 0 words.
  await press('ArrowDown');
  expect(document.activeElement).toBe(button('Thu, Mar 12: 0'));
});

test('the calendar steps over New Year, and no further than its days', async () => {
  localStorage.setItem(SECTIONS, '{"activity-calendar":true}');
  openStatsJourneyTab('stats');
  await drawPage(page());
  const shown = () => document.querySelector('h4')?.textContent;
  expect(button('Next').disabled).toBe(true);
  // Three steps back from March 2026 end in the month of the earliest count.
  for (const month of ['February 2026', 'January 2026', 'December 2025']) {
    await click(button('Previous'));
    expect(shown()).toBe(month);
  }
  expect(button('Wed, Dec 31: 40')).toBeTruthy();
  await click(button('Months'));
  // The months view takes over the year in which the calendar stood. 2025 is the first year with
  // words, so there is nothing before it.
  expect([shown(), button('Previous').disabled]).toEqual(['2025', true]);
  await click(button('Next'));
  expect([shown(), button('Next').disabled]).toEqual(['2026', true]);
  await click(button('Years'));
  expect(text()).toContain('All years');
});

// Months count from 1 and weeks begin on Monday. For March 2025, 5 empty days and 31 days make 36
// cells, which need 6 weeks.
test.each([
  // year, month, empty days before the first, weeks
  [2026, 2, 6, 5], // begins on a Sunday
  [2027, 2, 0, 4], // begins on a Monday and has 28 days
  [2028, 2, 1, 5], // leap year: 29 days
  [2025, 3, 5, 6],
])('%i-%i begins after %i empty days and has %i weeks', (year, month, emptyDays, weekCount) => {
  const weeks = buildMonthWeeks([], year, month);
  expect([weeks[0]?.findIndex(Boolean), weeks.length]).toEqual([emptyDays, weekCount]);
  // Day 0 of the following month is the last day of this one: `new Date(2028, 2, 0)` is February
  // 29, as `Date` counts months from 0.
  expect(weeks.flat().filter(Boolean)).toHaveLength(new Date(year, month, 0).getDate());
});

test('months are rated within their year', () => {
  const cells = [
    ['2025-12-31', 9000],
    ['2026-01-01', 1],
    ['2026-02-01', 2],
    ['2026-02-03', 1],
  ].map(([dateKey, words]) => ({ dateKey: String(dateKey), words: Number(words), level: 1 as const }));
  // January has 1 word and February 2 + 1 = 3, the most in 2026, so February gets level 4 and
  // January 2. Measured against the 9000 words of 2025, both would be near the bottom.
  const levels = aggregateMonthTotals(cells, 2026).map(({ level }) => level);
  expect(levels).toEqual([2, 4, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0]);
  expect(aggregateYearTotals(cells)).toEqual([
    { year: 2025, words: 9000 },
    { year: 2026, words: 4 },
  ]);
});

test('the tab can be changed from elsewhere while the page is shown', async () => {
  await drawPage(page());
  // Two tabs are selected at a time: the outer one and the one inside it.
  const chosen = () => [...document.querySelectorAll('[aria-selected="true"]')].map((tab) => tab.textContent);
  expect(chosen()).toEqual(["Author's JourneyYour level and rewards", 'Overview']);
  // 'map' lies within the journey tab, so only the inner selection changes. A click on the outer
  // tab leads back to 'Overview' and stores 'journey'.
  await act(async () => openStatsJourneyTab('map'));
  expect(chosen()).toEqual(["Author's JourneyYour level and rewards", 'Map']);
  await click(button("Author's JourneyYour level and rewards"));
  expect(chosen()[1]).toBe('Overview');
  expect(localStorage.getItem('lorewick.stats-journey.tab')).toBe('journey');
});
