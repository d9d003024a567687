// @vitest-environment jsdom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { DocumentRecord } from '../../shared/records';
import { createStandIn, createStandInState } from '../standIn/standIn';
import { drawPage, redraw } from '../standIn/testPage';
import { AuthorJourneyProvider } from './AuthorJourneyProvider';
import { useAuthorJourney } from './context';
import { createWritingSession } from './history';
import { ThemeUnlockProvider } from './themes/ThemeUnlockProvider';
import { useThemeUnlockSnapshotValue } from './themes/unlockContext';

const { snapshot } = createStandInState();
const { databasePath, projects } = snapshot;
/**
 * The location list served to the page is built from this array on each call, so a test can add a
 * location while the page is open.
 */
const locations: string[] = [];

/**
 * Puts the values of both providers into one `output` element, where the tests read them as text.
 */
function Figures() {
  const { milestones, rank, fortuneClaimable } = useAuthorJourney();
  const unlocked = milestones.filter((milestone) => milestone.unlocked).length;
  const books = useThemeUnlockSnapshotValue()?.manuscriptCount ?? 'unknown';
  return (
    <output data-fortune={fortuneClaimable}>
      {`${unlocked} unlocked, level ${rank.level}, ${books} books`}
    </output>
  );
}

const page = (documents: DocumentRecord[]) => (
  <AuthorJourneyProvider {...{ databasePath, documents, projects }}>
    <ThemeUnlockProvider {...{ databasePath, documents, projects }} enabled>
      <Figures />
    </ThemeUnlockProvider>
  </AuthorJourneyProvider>
);
const shown = () => document.querySelector('output')?.textContent;
/**
 * Whatever text the page shows besides the figures, which here means the toasts.
 */
const toasts = () => document.body.textContent?.replace(shown() ?? '', '') ?? '';
/**
 * Waits in real time for pending loads and effects. With fake timers on, it would never finish
 * unless the clock were advanced.
 */
const settle = () => act(() => new Promise((resolve) => setTimeout(resolve, 20)));

// The midnight test leaves fake timers on, so real ones are restored before each test.
beforeEach(() => {
  vi.useRealTimers();
  localStorage.clear();
  // Emptied in place, because `list` reads this same array.
  locations.length = 0;
  const list = async () => locations.map((id) => ({ id })) as never;
  Object.assign(window, { lorewick: createStandIn(createStandInState(), { locations: { list } }) });
});

test('the author hears of what changes, not of what is there', async () => {
  await drawPage(page(snapshot.documents));
  await settle();
  expect(shown()).toMatch(/^0 unlocked, level 1, [1-9]\d* books$/);
  expect(toasts()).toBe('');

  locations.push('harbour');
  // Makes the page notice the new location, which must unlock a milestone and show a toast.
  await act(async () => window.dispatchEvent(new Event('focus')));
  await settle();
  expect(toasts()).toMatch(/^Milestone unlocked: .+ XP\)/);
  await act(async () => createWritingSession(databasePath).recordWordsAdded(10));
  await redraw(page(snapshot.documents.slice(1)));
  await settle();
  expect(shown()).not.toMatch(/^0 unlocked/);
});

test('a full storage leaves the page as it is', async () => {
  // `localStorage` inherits `setItem` from the prototype, so the spy makes every write fail as it
  // does when the quota is used up.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  await drawPage(page(snapshot.documents));
  await settle();
  await redraw(page([]));
  await settle();
  // Restored before the assertion, so that a failure there doesn't leave storage broken for later
  // tests.
  full.mockRestore();
  expect(shown()).toMatch(/^0 unlocked, level 1, 0 books$/);
});

test('the fortune of a day ends at midnight', async () => {
  vi.useFakeTimers({ now: new Date('2026-03-05T23:59:00') });
  // The words must be recorded before the page is drawn, as the fortune is expected to be
  // claimable at once.
  createWritingSession(databasePath).recordWordsAdded(10);
  await drawPage(page(snapshot.documents));
  const fortune = () => document.querySelector('output')?.dataset.fortune;
  expect(fortune()).toBe('true');
  // 90 seconds from 23:59:00 lead to 00:00:30 of the next day, for which no words are recorded.
  await act(() => vi.advanceTimersByTimeAsync(90_000));
  expect(fortune()).toBe('false');
});
