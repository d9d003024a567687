// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { DocumentStatus, DocumentType } from '../../shared/records';
import { authorJourney } from '../editor/saving/authorJourney';
import { removeDeletedWorkspaceProgression } from './deletedWorkspaces';
import { storageKey } from './entry';
import { createWritingSession } from './history';
import { getGlobalWritingWordTotal } from './lifetimeWords';
import { LiveJourney } from './liveJourney';
import { readAuthorJourneyProfile } from './profile';
import { registerJourney } from './registry';
import type { JourneyDocument } from './rules';
import { EMPTY_STORY_BIBLE_COUNTS } from './storyBibleCounts';
import type { JourneySyncResult } from './sync';

const KEY = '/library/lorewick.db';
const wordsToday = (key = KEY) => createWritingSession(key).getWordsWrittenToday();

const chapter = (id: string, wordCount = 0, some: Partial<JourneyDocument> = {}): JourneyDocument => ({
  id,
  projectId: 'project',
  parentId: 'book',
  type: 'chapter' as DocumentType,
  title: id,
  status: 'draft' as DocumentStatus,
  wordCount,
  manuscriptStatus: 'draft',
  coverImagePath: null,
  ...some,
});

/** An open workspace. As in the session, the list of documents is updated after the journey has credited a save. */
function open(documents: JourneyDocument[] = [], key = KEY) {
  const journey = new LiveJourney(key);
  const news: JourneySyncResult[] = [];
  journey.onNews = (result) => news.push(result);
  journey.inputs = { documents, projects: [{ id: 'project' }] };
  journey.store.setState({ storyBible: EMPTY_STORY_BIBLE_COUNTS });
  journey.synchronize();
  const show = (changed: JourneyDocument[]) => {
    journey.inputs = { ...journey.inputs, documents: changed };
    journey.synchronize();
  };
  const save = (id: string, wordCount: number) => {
    journey.creditSave(id, wordCount);
    const { documents: held } = journey.inputs;
    journey.inputs = {
      ...journey.inputs,
      documents: held.map((d) => (d.id === id ? { ...d, wordCount } : d)),
    };
  };
  const unlocked = () => news.flatMap(({ newlyUnlocked }) => newlyUnlocked.map(({ id }) => id));
  return { journey, news, show, save, unlocked };
}

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
  vi.setSystemTime(new Date('2026-03-05T12:00:00'));
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('words are credited once', () => {
  type Step = [id: string, wordCount: number];
  test.each<[string, JourneyDocument[], Step[], number]>([
    [
      'in a new chapter',
      [chapter('a')],
      [
        ['a', 50],
        ['a', 120],
      ],
      120,
    ],
    ['not for what stood there before', [chapter('a', 1200)], [['a', 1250]], 50],
    [
      'when text is deleted, undone and written on',
      [chapter('a', 1200)],
      [
        ['a', 900],
        ['a', 1200],
        ['a', 1400],
      ],
      200,
    ],
    [
      'in two books at once',
      [chapter('a', 10), chapter('b', 20, { parentId: 'other' })],
      [
        ['a', 15],
        ['b', 27],
        ['a', 16],
      ],
      13,
    ],
    [
      'as whole words',
      [chapter('a')],
      [
        ['a', 1234.7],
        ['a', Number.NaN],
        ['', 5000],
      ],
      1234,
    ],
  ])('%s', (_, documents, steps, expected) => {
    const { save } = open(documents);
    for (const [id, wordCount] of steps) save(id, wordCount);
    expect(wordsToday()).toBe(expected);
    expect(getGlobalWritingWordTotal()).toBe(expected);
  });

  test('when a chapter is deleted and comes back, or gets an older text from its history', () => {
    const { show, save } = open([chapter('a')]);
    save('a', 300);
    show([]);
    show([chapter('a', 300)]);
    save('a', 310);
    show([chapter('a', 2000)]);
    save('a', 2001);
    expect(wordsToday()).toBe(311);
  });

  test('across a restart and another project', () => {
    const first = open([chapter('a')]);
    first.save('a', 100);
    first.show([chapter('z', 5000)]);
    first.save('z', 5001);
    const next = open([chapter('a', 100)]);
    next.save('a', 101);
    expect(wordsToday()).toBe(102);
  });
});

test('a save that ends after its workspace was left belongs to that workspace', () => {
  const left = open([chapter('a', 100)]);
  const leave = registerJourney(left.journey);
  const other = open([chapter('b', 5)], '/other/lorewick.db');
  leave();
  registerJourney(other.journey);
  authorJourney.notifyDocumentWordsSaved?.('a', 130, KEY);
  authorJourney.recordWritingMinutes?.(KEY, 1);
  expect(createWritingSession(KEY).getDailyWritingStats('2026-03-05')).toMatchObject({
    words: 30,
    minutes: 1,
  });
  expect(wordsToday('/other/lorewick.db')).toBe(0);
});

test('the journey of a deleted workspace goes, however its folder was written', () => {
  for (const key of [
    'C:\\Books\\Tides\\lorewick.db',
    'C:/Books/Tides/lorewick.db',
    'C:/Books/Dunes/lorewick.db',
  ])
    open([chapter('a')], key).save('a', 10);
  removeDeletedWorkspaceProgression('C:\\Books\\Tides\\');
  const journeys = Object.keys(localStorage).filter((key) => key.includes('journey'));
  expect(journeys).toEqual([storageKey('C:/Books/Dunes/lorewick.db')]);
  expect(getGlobalWritingWordTotal()).toBe(30);
});

describe('local storage', () => {
  test('that is full loses nothing: the next save credits what this one could not', () => {
    const { save, journey } = open([chapter('a')]);
    save('a', 100);
    const before = localStorage.getItem(storageKey(KEY));
    const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('full', 'QuotaExceededError');
    });
    save('a', 250);
    authorJourney.recordWritingMinutes?.(KEY, 1);
    journey.synchronize();
    expect(localStorage.getItem(storageKey(KEY))).toBe(before);
    expect(wordsToday()).toBe(100);
    full.mockRestore();
    journey.historyChanged();
    save('a', 260);
    expect(wordsToday()).toBe(260);
    expect(readAuthorJourneyProfile(KEY).cycleWordXp).toBe(20);
  });

  test.each([
    '{',
    'null',
    '[1]',
    '7',
    '{"totalXp":"9","unlocks":{},"writingHistory":[],"personalBests":null}',
  ])('that holds %s begins anew', (damaged) => {
    localStorage.setItem(storageKey(KEY), damaged);
    const { save } = open([chapter('a', 10)]);
    save('a', 110);
    expect(wordsToday()).toBe(100);
    expect(readAuthorJourneyProfile(KEY)).toMatchObject({ cycleWordXp: 10, unlocks: expect.any(Array) });
  });

  test('is written once for each save', () => {
    const { save } = open([chapter('a')]);
    const write = vi.spyOn(Storage.prototype, 'setItem');
    save('a', 500);
    expect(write.mock.calls.filter(([key]) => key === storageKey(KEY))).toHaveLength(1);
    save('a', 400);
    expect(write.mock.calls.filter(([key]) => key === storageKey(KEY))).toHaveLength(1);
  });
});

test('a finished book keeps its card, whatever its letters', () => {
  const title = 'Τὸ βιβλίον — “1” 🖋';
  const { show, save } = open([
    chapter('book', 0, { type: 'manuscript', parentId: null, title }),
    chapter('a'),
  ]);
  save('a', 1);
  show([chapter('book', 0, { type: 'manuscript', parentId: null, title, manuscriptStatus: 'published' })]);
  show([chapter('book', 0, { type: 'manuscript', parentId: null, title: 'New' })]);
  const cards = readAuthorJourneyProfile(KEY).legacyManuscripts;
  expect(cards).toMatchObject([{ title, statusKey: 'published', sessionCount: 1, streakAtCompletion: 1 }]);
});

test('what stands there when a workspace opens is no news; it unlocks with the next change', () => {
  const finished = chapter('a', 300, { status: 'final' });
  const { news, show, unlocked } = open([finished]);
  expect(unlocked()).toEqual([]);
  expect(readAuthorJourneyProfile(KEY)).toMatchObject({ unlocks: [], totalXp: 0 });
  show([finished]);
  expect(unlocked()).toEqual([]);
  show([finished, chapter('b')]);
  expect(unlocked()).toEqual(['project-first']);
  expect(news.at(-1)?.wordXpGained).toBe(0);
});

test('the first words of an author', () => {
  const { journey, news, save } = open([
    chapter('book', 0, { type: 'manuscript', parentId: null }),
    chapter('a'),
  ]);
  save('a', 250);
  const [, result] = news;
  expect(result?.newlyUnlocked.map(({ id }) => id)).toEqual([
    'lifetime-words-1',
    'lifetime-words-100',
    'session-first',
    'project-first',
    'manuscript-first',
  ]);
  expect(result?.extras.personalBestEvents.map(({ kind, rewardXp }) => [kind, rewardXp])).toEqual([
    ['bestDayWords', 150],
    ['longestStreak', 150],
  ]);
  expect(result?.extras).toMatchObject({ rankAdvanced: true, newRankTitleKey: 'noviceWriter' });
  // XP: 20 for words, 300 for personal bests, 150 for milestones
  expect(journey.store.getState().profile).toMatchObject({
    totalXp: 470,
    wordXpRemainder: 50,
    seasonId: '2026-Q1',
    seasonXp: 470,
  });

  expect(journey.claimFortune()).toBe(25);
  expect(journey.claimFortune()).toBeNull();
  expect(journey.store.getState().profile.totalXp).toBe(495);
});
