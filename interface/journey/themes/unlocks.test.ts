// @vitest-environment jsdom
import { beforeEach, describe, expect, test } from 'vitest';
import type { DocumentRecord, ProjectRecord } from '../../../shared/records';
import { readStoredFontId } from '../../ui/theme/fonts';
import { getStoredMode } from '../../ui/theme/ThemeProvider';
import { recordNightWindowWords } from '../nightWindow';
import { loadThemeUnlockSnapshot } from './unlockSnapshot';
import {
  getThemeUnlockProgress,
  isThemeModeSelectable,
  syncThemeUnlocksFromSnapshot,
  type ThemeUnlockSnapshot,
} from './unlocks';

/**
 * Unlocks nothing by default: the counts are 0 and level 1 is below the lowest level goal, 3.
 * `some` is spread last, so the figures a test names replace these defaults.
 */
const figures = (some: Partial<ThemeUnlockSnapshot>): ThemeUnlockSnapshot => ({
  manuscriptCount: 0,
  characterCount: 0,
  locationCount: 0,
  eventCount: 0,
  chaptersCompleted: 0,
  lifetimeWords: 0,
  maxBookLinkedEvents: 0,
  authorLevel: 1,
  ...some,
});

/**
 * Holds the names of the events in the order they were dispatched. The listeners are added once
 * for the whole run and close over this array, so it is emptied in place before each test, not
 * replaced.
 */
const heard: string[] = [];
for (const event of ['tessarin:theme-unlocked', 'tessarin:theme-unlock-refresh'])
  window.addEventListener(event, () => heard.push(event));

beforeEach(() => {
  // Earned themes, night words and fonts live in `localStorage`, so without this a theme earned in
  // one test would still be unlocked in the next.
  localStorage.clear();
  heard.length = 0;
});

describe('earned themes', () => {
  test('stay earned, are announced once, and silently at the first look', () => {
    expect(getStoredMode(isThemeModeSelectable)).toBe('dark');
    localStorage.setItem('lorewick-theme', 'nordLight');
    // Neither stored entry helps here: `nonsense` is no theme and is dropped on reading, and the
    // Midnight Writer is judged by its night words, not by this list. `nordLight` is chosen but
    // not earned, so the mode stays dark.
    localStorage.setItem('lorewick-theme-unlocks', '{"unlocked":["midnightWriter","nonsense"]}');
    expect(getStoredMode(isThemeModeSelectable)).toBe('dark');

    // Level 5 meets the goals 3 and 5 but not 6. With `notify` off, the announcements are left
    // out, while the refresh event is still dispatched.
    expect(syncThemeUnlocksFromSnapshot(figures({ authorLevel: 5 }), { notify: false })).toEqual([
      'modernTypewriter',
      'nordLight',
    ]);
    expect(heard).toEqual(['tessarin:theme-unlock-refresh']);
    expect(getStoredMode(isThemeModeSelectable)).toBe('nordLight');

    // Three chapters reach the goal of `coffeeLover` but not the 6 of `ancientManuscript`. The
    // repeated call returns nothing because the theme is already stored.
    expect(syncThemeUnlocksFromSnapshot(figures({ chaptersCompleted: 3 }))).toEqual(['coffeeLover']);
    expect(syncThemeUnlocksFromSnapshot(figures({ chaptersCompleted: 3 }))).toEqual([]);
    // The first entry comes from the silent sync above. The repeated sync must add no event at
    // all, not even a refresh.
    expect(heard.slice(1)).toEqual(['tessarin:theme-unlocked', 'tessarin:theme-unlock-refresh']);
    // The stored unlock outweighs a snapshot whose level has fallen below the goal of 5.
    expect(isThemeModeSelectable('nordLight', figures({ authorLevel: 1 }))).toBe(true);
    // Each write saves the list as it was filtered on reading, so the unknown id disappeared with
    // the first theme that was stored.
    expect(localStorage.getItem('lorewick-theme-unlocks')).not.toContain('nonsense');
  });

  test('the Midnight Writer is earned by words written before eight in the morning', () => {
    // Months count from 0, so 2 is March. The 500 words at 8:00 must not count: 9,990 + 500 would
    // exceed the 10,010 that suffice below. Midnight itself belongs to the window, and words of
    // different days add up.
    recordNightWindowWords(9_990, new Date(2026, 2, 7, 7, 59));
    recordNightWindowWords(500, new Date(2026, 2, 7, 8, 0));
    expect(isThemeModeSelectable('midnightWriter')).toBe(false);
    recordNightWindowWords(20, new Date(2026, 2, 8, 0, 0));
    expect(isThemeModeSelectable('midnightWriter')).toBe(true);
  });

  // 14,950 of 15,000 is 99.67 percent and rounds to 100 although 50 words remain. Level 2 of 3
  // gives 67, and level 9 is cut to the goal of 3. An id without a criterion reads as 0 of 1.
  test.each([
    ['vintageTypewriter', { lifetimeWords: 14_950 }, { remaining: 50, percent: 100 }],
    ['goldleaf', { manuscriptCount: 1 }, { metCount: 1, goal: 4, percent: 25 }],
    ['modernTypewriter', { authorLevel: 2 }, { remaining: 1, percent: 67 }],
    ['modernTypewriter', { authorLevel: 9 }, { current: 3, remaining: 0, percent: 100 }],
    ['nonsense', {}, { current: 0, goal: 1, remaining: 1, percent: 0 }],
  ])('progress towards %s with %o', (theme, some, expected) =>
    expect(getThemeUnlockProgress(theme, figures(some))).toMatchObject(expected),
  );
});

// Each row gives the stored entries, the font that is read, and what the workspace key holds
// afterwards. Known older values are translated and saved under that key. An unknown font reads as
// null: it is not copied from the typewriter key, but stays where it is under the workspace key.
test.each([
  [{ 'lorewick-workspace-font': 'yuyu' }, 'excalidraw', 'excalidraw'],
  [{ 'lorewick-vintage-typewriter-font': 'ibm-plex-mono' }, 'jetbrains-mono', 'jetbrains-mono'],
  [{ 'lorewick-vintage-typewriter-font': 'papyrus' }, null, null],
  [{ 'lorewick-workspace-font': 'papyrus' }, null, 'papyrus'],
])('the font stored as %o', (stored, font, kept) => {
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  expect(readStoredFontId()).toBe(font);
  // Reading can itself write to the storage, so this must be checked after `readStoredFontId` has
  // run.
  expect(localStorage.getItem('lorewick-workspace-font')).toBe(kept);
});

// The five events are split 2 and 3 between the projects `a` and `b`. Without a book all 5 count
// for the one book, with another book none do, unless a link ties them to one of its chapters.
test.each([
  ['of no book, whatever their project', null, 5],
  ['of another book', 'elsewhere', 0],
  ['of another book, linked to one of its chapters', 'elsewhere', 2],
])('the figures count timeline events %s', async (_, manuscriptId, count) => {
  const events = Array.from({ length: 5 }, (_, at) => ({ id: `event-${at}`, manuscriptId }));
  const links = count === 2 ? ['event-1', 'event-3'] : [];
  Object.assign(window, {
    lorewick: {
      characters: { list: async () => [{}, {}] },
      locations: { list: async () => [{}] },
      timeline: { list: async (project: string) => (project === 'a' ? events.slice(0, 2) : events.slice(2)) },
      links: {
        // Project `a` alone lists links, yet `event-3` belongs to `b`, so links must be matched
        // against the events of all projects. Their source is a chapter inside a part, so the book
        // is found by climbing `parentId`.
        listProject: async (project: string) =>
          (project === 'a' ? links : []).map((targetId) => ({
            sourceType: 'document',
            sourceId: 'chapter',
            targetType: 'timeline_event',
            targetId,
          })),
      },
    },
  });
  // The key ends in the library path that is passed to `loadThemeUnlockSnapshot` below; the level
  // is read from this entry.
  localStorage.setItem('lorewick.author-journey:/a/lorewick.db', '{"totalXp":26250,"prestigeLevel":1}');
  // The chapter that is `final` counts as completed and the one in `revision` does not, which
  // gives 1.
  const documents = [
    { id: 'book', type: 'manuscript', parentId: null, status: 'draft' },
    { id: 'part', type: 'part', parentId: 'book', status: 'draft' },
    { id: 'chapter', type: 'chapter', parentId: 'part', status: 'final' },
    { id: 'other', type: 'chapter', parentId: 'part', status: 'revision' },
  ] as DocumentRecord[];
  const projects = [{ id: 'a' }, { id: 'b' }] as ProjectRecord[];
  // Characters and locations are summed over both projects: 2 + 2 and 1 + 1. No words were
  // recorded, so the lifetime total is 0.
  expect(await loadThemeUnlockSnapshot(projects, documents, '/a/lorewick.db')).toEqual({
    manuscriptCount: 1,
    characterCount: 4,
    locationCount: 2,
    eventCount: 5,
    chaptersCompleted: 1,
    lifetimeWords: 0,
    maxBookLinkedEvents: count,
    authorLevel: 3,
  });
});
