// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createTranslator } from '../../i18n';
import { button, click, drawPage } from '../../standIn/testPage';
import { AuthorJourneyProvider } from '../AuthorJourneyProvider';
import { useAuthorJourney } from '../context';
import { createWritingSession } from '../history';
import { JourneyMapProvider } from '../JourneyMapProvider';
import { getAuthorRank } from '../levels';
import { type AuthorJourneyProfile, normalizeProfile, writeAuthorJourneyProfile } from '../profile';
import { AuthorJourneyPanel } from './AuthorJourneyPanel';
import { JourneyMapPanel } from './JourneyMapPanel';
import { JourneyRankCard } from './JourneyRankCard';
import { getSpineHeight } from './LivingBookshelfPanel';
import { MilestoneCollectionsGrid } from './MilestoneCollectionsGrid';
import { formatBestDayValue } from './PersonalRecords';
import { getJourneyRankDisplay } from './rankDisplay';

/**
 * The profile, the provider and the writing sessions all use this path, so that they refer to the
 * same author. With a different path in one place, the views would not find what a test has
 * written.
 */
const KEY = '/library/lorewick.db';
/**
 * textContent joins neighbouring elements without a space, which is why expected texts below run
 * together, as in "Best writing day3,000Longest".
 */
const text = (place = 'body') => document.querySelector(place)?.textContent ?? '';
/**
 * All unlocks share one date, so a test can expect "Mar 1, 2026" on the page.
 */
const unlocked = (...ids: string[]) =>
  ids.map((milestoneId) => ({ milestoneId, unlockedAt: '2026-03-01T12:00:00.000Z' }));

beforeEach(() => {
  localStorage.clear();
  // Only Date is faked. Timers stay real, so the awaited drawing and clicking can still finish.
  vi.useFakeTimers({ toFake: ['Date'] });
  // Without a zone this is local time, and noon keeps the local day at 5 March wherever the tests
  // run.
  vi.setSystemTime(new Date('2026-03-05T12:00:00'));
  const none = async () => [];
  // Just enough of the window's interface for the providers to be drawn: an author without
  // characters or locations.
  Object.assign(window, {
    lorewick: { storyBible: { listCharacters: none, listLocations: none }, documents: {} },
  });
});
afterEach(() => {
  vi.useRealTimers();
});

/** Renders a view for an author with this profile. */
const draw = async (view: React.ReactNode, some: Partial<AuthorJourneyProfile> = {}) => {
  // The profile has to be written before drawing, because the provider gets only the path. The
  // values of a test come last and so win over the defaults.
  writeAuthorJourneyProfile(KEY, { ...normalizeProfile(null), wordCreditSeeded: true, ...some });
  await drawPage(
    <AuthorJourneyProvider databasePath={KEY} documents={[]} projects={[]}>
      <JourneyMapProvider>{view}</JourneyMapProvider>
    </AuthorJourneyProvider>,
  );
};

// Traced for the first row: 300 of 450 XP is 66.7 percent, rounded to 67, and 150 remain. In the
// third, two cycles of 26,000 are taken off 60,000, which leaves 8,000. Past the last level there
// is no next level, so the percentage is fixed at 100 and the target is the 26,000 of a full
// cycle.
test.each([
  ['in the middle of a rank', 300, 0, { percent: 67, targetXp: 450, xpRemaining: 150 }],
  ['before a new rank', 500, 0, { xpRemaining: 200, nextLevelRankTitleChanges: true }],
  ['in a later cycle', 60_000, 2, { cycleXp: 8000, percent: 87, prestigeReady: false }],
  [
    'past the last level',
    27_500,
    0,
    { percent: 100, targetXp: 26_000, nextLevel: null, prestigeReady: true },
  ],
])('the rank card counts %s', (_, totalXp, prestigeLevel, figures) => {
  const rank = getAuthorRank(totalXp, prestigeLevel);
  // Compares only the figures named in the row, so each row lists just what matters to its case.
  expect(getJourneyRankDisplay(totalXp, prestigeLevel, rank)).toMatchObject(figures);
});

test('the rank card only offers what it was given a way to', async () => {
  const rank = getAuthorRank(300, 0);
  const card = (ways: { onOpenMap?(): void; onViewJourney?(): void }) => (
    <JourneyRankCard
      {...{ rank, totalXp: 300, prestigeLevel: 0, profile: normalizeProfile(null), variant: 'home' }}
      {...ways}
    />
  );
  // Counts the buttons of the whole page after drawing the card with the given callbacks.
  const offers = async (ways: { onOpenMap?(): void; onViewJourney?(): void }) => {
    await drawPage(card(ways));
    return document.querySelectorAll('button').length;
  };
  const way = () => {};
  // A way to the map alone gives no button; it adds one only when the journey can be opened too,
  // hence 0, 2 and 3.
  expect(await offers({ onOpenMap: way })).toBe(0);
  expect(await offers({ onViewJourney: way })).toBe(2);
  expect(await offers({ onOpenMap: way, onViewJourney: way })).toBe(3);
});

// Month 00 is not a real date. Such a key is treated like a missing one, and the figure then
// stands without unit or day.
test.each([
  ['2026-03-05', '1,200 words · Mar 5, 2026'],
  ['2026-00-05', '1,200'],
  [null, '1,200'],
])('the best day of %s reads %s', (dateKey, shown) => {
  expect(formatBestDayValue(1200, dateKey, 'en-US', createTranslator('en'))).toBe(shown);
});

test('spines stay readable however short a book is', () => {
  // The longest book gets 140 and the others their share: 6,000 of 10,000 words gives 84. For
  // 3,000 the share would be 42, which is raised to the minimum of 63.
  expect([10_000, 6000, 3000].map((words) => getSpineHeight(words, 10_000))).toEqual([140, 84, 63]);
  // With no words at all, the longest book has 0 as well, and the result must still be the minimum
  // and not the NaN of 0 / 0.
  expect(getSpineHeight(0, 0)).toBe(63);
});

describe('the overview', () => {
  const overview = <AuthorJourneyPanel documents={[]} projects={[]} dailyGoalWords={0} databasePath={KEY} />;

  test('gives the fortune of a day with words, once', async () => {
    // The words are recorded before drawing, because the fortune can be claimed only on a day with
    // writing.
    createWritingSession(KEY).recordWordsAdded(40);
    await draw(overview);
    await click(button('Reveal daily fortune'));
    expect(text()).toContain('Daily fortune claimed for today');
    expect(text()).toContain('25 lifetime XP');
    // The helper throws if there is no such button, so this expects the offer to be gone. The call
    // is wrapped in a function for toThrow to catch the error.
    expect(() => button('Reveal daily fortune')).toThrow();
  });

  test('begins a new cycle after the last level and keeps what goes beyond it', async () => {
    // One XP below the 26,000 of a full cycle, to check the limit from its lower side.
    await draw(overview, { totalXp: 25_999 });
    expect(text()).toContain('1 XP until ready');
    expect(() => button('Prestige now')).toThrow();
    await draw(overview, { totalXp: 27_500 });
    await click(button('Prestige now'));
    expect(text()).toContain('Prestige Star 1');
    // The 1,500 XP beyond 26,000 count in the new cycle, so it begins at level 7 and not at level
    // 1, while the lifetime total stays at 27,500.
    expect(text()).toContain('Level 7 of 21');
    expect(text()).toContain('27,500 lifetime XP');
  });

  test('keeps the better of two records, and its day only where it is known', async () => {
    createWritingSession(KEY).recordWordsAdded(2500);
    const best = { longestSessionMinutes: 0, longestStreak: 0 };
    // The stored best of 3,000 beats today's 2,500, but no day is known for it, so only the number
    // is shown.
    await draw(overview, { personalBests: { ...best, bestDayWords: 3000 } });
    expect(text()).toContain('Best writing day3,000Longest');
    // Now the stored best equals today's words, so the day in the history explains the record and
    // its date appears.
    await draw(overview, { personalBests: { ...best, bestDayWords: 2500 } });
    expect(text()).toContain('Best writing day2,500 words · Mar 5, 2026');
  });
});

test('the collections keep their secrets', async () => {
  // A component of its own, because the hook works only below the provider that draw puts around
  // the view.
  function Collections() {
    const { milestones, profile } = useAuthorJourney();
    return <MilestoneCollectionsGrid {...{ milestones, profile }} />;
  }
  await draw(<Collections />);
  expect(text()).toContain('???Secret');
  expect(text()).not.toContain('Night Owl');
  expect(text()).not.toContain('Finisher');
  await draw(<Collections />, {
    unlocks: unlocked('hidden-night-owl'),
    milestoneStats: { 'hidden-night-owl': { unlockCount: 3, lastUnlockedAt: '' } },
  });
  // The date comes from the unlock and the number of times from the milestone's statistics, so
  // both parts of the profile are needed for this text.
  expect(text()).toContain('Night OwlSecretUnlockedUnlocked Mar 1, 2026Unlocked 3 times');
});

describe('the map', () => {
  const ways = () => document.querySelectorAll('main path').length;
  // The number of places in each region, in page order. Regions are sections and places are the
  // buttons in them.
  const places = () =>
    [...document.querySelectorAll('main section')].map((region) => region.querySelectorAll('button').length);
  const map = (
    <main>
      <JourneyMapPanel />
    </main>
  );

  test('joins only neighbours of a chain, and drops regions without places', async () => {
    await draw(map);
    expect(places()).toEqual([8, 7, 6, 8, 8]);
    // Kept for comparison, as the test depends on there being fewer connections after filtering
    // and not on an exact number.
    const all = ways();
    await click(button('Locked'));
    // The filter leaves 4 of the first region's 8 places. Connections go with the places they
    // would have joined.
    expect(places()[0]).toBe(4);
    expect(ways()).toBeLessThan(all);
    await click(button('Finisher'));
    expect(text()).not.toContain('Foundations');
    expect(text()).toContain('Deepen the Story');
  });

  test('chooses the first place that the author can work on, until another is chosen', async () => {
    const chosen = () => document.querySelector('section [aria-pressed="true"]')?.textContent;
    await draw(map, { unlocks: unlocked('lifetime-words-1') });
    const first = chosen();
    // Makes sure that a place was found; otherwise the last comparison could pass with undefined.
    expect(first).toBeTruthy();
    // Any place not yet chosen would do; the last one is far from the default choice.
    const other = [...document.querySelectorAll<HTMLElement>('section [aria-pressed="false"]')].at(-1);
    await click(other as HTMLElement);
    expect(chosen()).toBe(other?.textContent);
    expect(chosen()).not.toBe(first);
  });
});
