// @vitest-environment jsdom
import { act } from 'react';
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { createTranslator } from '../../i18n';
import { AuthorJourneyProvider } from '../../journey/AuthorJourneyProvider';
import { createWritingSession } from '../../journey/history';
import { getTerminology } from '../../session/terminology';
import { rememberWritingDestination } from '../../session/writingDestination';
import { newDocument } from '../../standIn/sample';
import { createStandIn } from '../../standIn/standIn';
import { button, click, drawPage, redraw } from '../../standIn/testPage';
import { sortManuscripts } from '../library/manuscriptOrder';
import { DashboardPage, type DashboardPageProperties } from './DashboardPage';
import { getDailyQuote } from './dailyQuotes';
import { getHomePrefsStorageKey, readHomePreferences, writeHomePreferences } from './homePreferences';
import { countHomeBooksThatFit } from './shelfFit';

// Preferences, the remembered place and other stored values would otherwise carry over from one
// test to the next.
beforeEach(() => localStorage.clear());

/**
 * The title doubles as the id, so tests can pin a book or name a parent by its title.
 */
const book = (title: string, fields: Partial<Parameters<typeof newDocument>[0]> = {}) =>
  newDocument({ id: title, projectId: 'p', type: 'manuscript', title, ...fields });

test('pinned books come first, then those worked on last, then by title', () => {
  // Dates that can't be read are part of the case: "Made last" must fall back on its creation
  // date, and "Undated" has no usable date at all.
  const books = [
    book('Neap', { updatedAt: '2026-01-02' }),
    book('Undated', { updatedAt: 'soon', createdAt: 'never' }),
    book('Flood', { updatedAt: '2026-01-02' }),
    book('Made last', { updatedAt: 'soon', createdAt: '2026-01-04' }),
    book('Pinned', { updatedAt: '2020-01-01' }),
  ];
  const order = (...[by, options]: [('newest' | 'oldest')?, { pinnedIds: string[] }?]) =>
    sortManuscripts(books, by, options).map(({ title }) => title);
  expect(order('newest', { pinnedIds: ['Pinned'] })).toEqual([
    'Pinned',
    'Made last',
    'Flood',
    'Neap',
    'Undated',
  ]);
  // Turning the order round affects the dates but not the tie: Flood still comes before Neap by
  // title. Without pinned ids, "Pinned" is sorted like the others.
  expect(order('oldest')).toEqual(['Undated', 'Pinned', 'Flood', 'Neap', 'Made last']);
});

test.each([
  ['nothing', null, [], []],
  ['no record', 'a lamp', [], []],
  [
    'an earlier layout',
    { layoutVersion: 2, hiddenWidgets: ['momentum'], pinnedManuscriptIds: ['a', 5] },
    [],
    ['a'],
  ],
  [
    'foreign values',
    { layoutVersion: 3, hiddenWidgets: ['momentum', 7, 'sidebar'], pinnedManuscriptIds: 'a' },
    ['momentum'],
    [],
  ],
])('preferences are read from %s', (_, stored, hiddenWidgets, pinnedManuscriptIds) => {
  // `null` leaves the key unset. A string is stored as it is, so "a lamp" reaches the parser as
  // broken JSON.
  if (stored)
    localStorage.setItem(
      getHomePrefsStorageKey('p'),
      typeof stored === 'string' ? stored : JSON.stringify(stored),
    );
  // The result always carries version 3. Pins survive from version 2 while its hidden widgets
  // don't, and entries that aren't valid are dropped one by one.
  expect(readHomePreferences('p')).toEqual({ pinnedManuscriptIds, hiddenWidgets, layoutVersion: 3 });
});

test('each day has its quote, in both languages the same', () => {
  // Noon keeps each date well away from the change of day.
  const day = (date: number, locale = 'en') => getDailyQuote(locale, new Date(2026, 0, date, 12));
  expect(day(9)).toEqual(day(1));
  // Eight days in a row must give eight different texts, so no quote repeats before the list has
  // been used up.
  expect(new Set([1, 2, 3, 4, 5, 6, 7, 8].map((date) => day(date).text)).size).toBe(8);
  for (const date of [1, 2, 3, 4, 5, 6, 7, 8]) {
    expect(day(date, 'el').attribution).toBe(day(date).attribution);
    expect(day(date, 'el').text).not.toBe(day(date).text);
  }
});

// Zero means that nothing has been measured yet and gives five. Above that, at least one book is
// shown, the second needs 360 px and the sixth 1128 px, each checked one pixel below the limit as
// well.
test.each([
  [0, 5],
  [100, 1],
  [359, 1],
  [360, 2],
  [1127, 5],
  [1128, 6],
])('a shelf of %i px holds %i books', (width, count) => expect(countHomeBooksThatFit(width)).toBe(count));

describe('the home page', () => {
  // "Low Water" must stay first, because a later test removes it with `slice(1)`. The newsletter
  // and the loose note are there to be left off the shelf.
  const documents = [
    book('Low Water', { updatedAt: '2026-01-03' }),
    book('Saltmarrow', { updatedAt: '2026-01-02' }),
    book('Harbour Letters', { manuscriptKind: 'newsletter' }),
    newDocument({
      id: 'ebb',
      projectId: 'p',
      parentId: 'Low Water',
      type: 'chapter',
      title: 'Ebb',
      wordCount: 1200,
    }),
    newDocument({ id: 'note', projectId: 'p', type: 'note', title: 'Loose note' }),
  ];
  // Collects the callbacks' calls in order, each as a name and a value, for all tests in this
  // group.
  const done: unknown[] = [];
  const note = (what: string) => async (value?: unknown) => void done.push([what, value]);
  // `some` is spread last and overrides the defaults of the page. The provider around it keeps the
  // full document list even when the page gets another.
  const home = (some: Partial<DashboardPageProperties> = {}) => (
    <AuthorJourneyProvider databasePath="/w/lorewick.db" documents={documents} projects={[]}>
      <DashboardPage
        projectId="p"
        databasePath="/w/lorewick.db"
        documents={documents}
        terms={getTerminology('novel', createTranslator('en'))}
        writingStatsEnabled
        onSelectDocument={note('open')}
        onSectionChange={(section) => done.push(['go', section]) > 0}
        onDocumentsChanged={note('list')}
        onCreateManuscript={note('book')}
        onCreateChapter={note('chapter')}
        onDeleteDocument={note('delete')}
        {...some}
      />
    </AuthorJourneyProvider>
  );
  // Text of neighbouring elements is joined without spaces, which explains expectations such as
  // "412Words today".
  const text = () => document.body.textContent ?? '';
  const shelf = () => [...document.querySelectorAll('h3')].map(({ textContent }) => textContent);

  beforeEach(() => {
    done.length = 0;
    Object.assign(window, { lorewick: createStandIn() });
  });

  test('leads back to where writing stopped', async () => {
    // Stored before the page is drawn, because the button reads local storage while rendering.
    rememberWritingDestination(localStorage, '/w/lorewick.db', 'p', documents, 'ebb');
    await drawPage(home());
    const resume = [...document.querySelectorAll('button')].find((found) =>
      found.textContent?.startsWith('Continue where'),
    );
    expect(resume?.textContent).toContain('Low Water / Ebb');
    await click(resume as HTMLButtonElement);
    expect(done).toEqual([['open', 'ebb']]);
    // The chapter is still in the list but its book is gone, and that alone must remove the
    // button.
    await redraw(home({ documents: documents.slice(1) }));
    expect(text()).not.toContain('Continue where');
  });

  test('shows books with their figures, pinned ones first, and no newsletters', async () => {
    await drawPage(home());
    expect(shelf()).toEqual(['Low Water', 'Saltmarrow']);
    expect(text()).toContain('1 chapter · 1,200 words');
    // The second pin button belongs to "Saltmarrow", which is behind "Low Water" at this point.
    await click(
      [...document.querySelectorAll<HTMLElement>('[aria-label="Pin manuscript"]')][1] as HTMLElement,
    );
    expect(shelf()).toEqual(['Saltmarrow', 'Low Water']);
    await click(button('Unpin manuscript'));
    expect(shelf()).toEqual(['Low Water', 'Saltmarrow']);
  });

  test('hides what is hidden in the settings, at once', async () => {
    await drawPage(home());
    // Writing sends an event that redraws the page from outside React, so `act` is needed before
    // the shelf is checked.
    await act(async () =>
      writeHomePreferences('p', { ...readHomePreferences('p'), hiddenWidgets: ['yourBooks'] }),
    );
    expect(shelf()).toEqual([]);
    // Preferences are stored by project, so another project still shows its books, and the first
    // one keeps its choice.
    await redraw(home({ projectId: 'another' }));
    expect(shelf()).toEqual(['Low Water', 'Saltmarrow']);
    expect(readHomePreferences('p').hiddenWidgets).toEqual(['yourBooks']);
  });

  test('counts days only where the author wants statistics', async () => {
    await drawPage(home());
    expect(text()).toContain('—Streak');
    // This is a separate session object from the page's own. The words reach the page because both
    // use the same database path, and the redraw reads them.
    createWritingSession('/w/lorewick.db').recordWordsAdded(412);
    await redraw(home({ documents: [...documents] }));
    expect(text()).toContain('412 words written today.');
    expect(text()).toContain('1dayStreak');
    await redraw(home({ writingStatsEnabled: false }));
    expect(text()).not.toContain('Momentum');
    // With statistics off, the snapshot moves to the page head but still shows today's words.
    expect(text()).toContain('412Words today');
  });

  test('begins a new day at midnight', async () => {
    vi.useFakeTimers({ now: new Date(2026, 0, 9, 23, 59, 50) });
    // Registered at once, so real timers return even if an expectation below fails.
    onTestFinished(() => void vi.useRealTimers());
    await drawPage(home());
    createWritingSession('/w/lorewick.db').recordWordsAdded(412);
    await redraw(home({ documents: [...documents] }));
    const saying = document.querySelector('blockquote')?.textContent;
    expect(text()).toContain('412Words today');
    // One minute from 23:59:50 passes midnight. Nothing else redraws the page here, so the change
    // must come from its own timer.
    await act(() => vi.advanceTimersByTimeAsync(60_000));
    expect(text()).toContain('0Words today');
    // The quote moves from index 1 on 9 January to index 2 on 10 January.
    expect(document.querySelector('blockquote')?.textContent).not.toBe(saying);
  });

  test('offers the first book', async () => {
    await drawPage(home({ documents: [] }));
    expect(text()).toContain('No books yet.');
    expect(button('Add Book').disabled).toBe(false);
    // Without a project there is nowhere to put a book, so the same button is disabled.
    await redraw(home({ documents: [], projectId: null }));
    expect(button('Add Book').disabled).toBe(true);
  });
});
