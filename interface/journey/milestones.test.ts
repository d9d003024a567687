// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { DocumentRecord } from '../../shared/records';
import { createTranslator } from '../i18n';
import {
  COLLECTION_DEFINITIONS,
  EVOLUTION_TRACKS,
  JOURNEY_MAP_REGIONS,
  MILESTONE_BY_ID,
  MILESTONE_CATALOG,
  MILESTONE_CHAINS,
} from './catalogue';
import { createWritingSession } from './history';
import { formatMilestoneLabel, resolveMilestoneForDynamicTitle } from './labels';
import { RANK_TITLE_KEYS } from './levels';
import {
  findNextMilestone,
  getInProgressJourneyMilestones,
  getJourneyProgressBars,
  getMapLockReasonLabel,
  getMapProgress,
  isMapNodeVisible,
} from './mapRules';
import { findNearUnlockHints, getAllMissions, getCurrentMissions } from './missions';
import { type AuthorJourneyProfile, normalizeProfile } from './profile';
import {
  applyBonusXpBatch,
  applyMilestoneStats,
  applyPersonalBestEvents,
  claimCollectionRewards,
  detectPersonalBestEvents,
  getActiveDynamicTitleId,
  getUnclaimedCollectionIds,
} from './rewards';
import {
  buildMilestoneContext,
  evaluateAllMilestones,
  findNewlyUnlockedMilestones,
  type JourneyDocument,
  type MilestoneContext,
  unlockMilestones,
} from './rules';
import { syncSeason } from './seasons';
import { prestigeAuthorJourney } from './sync';

/**
 * Runs the rules for unlocking, rewards, missions, seasons and the map against the real catalogue
 * and the English texts, with no module mocked. The helpers below build a profile and a context
 * with just the figures that a test needs, and the tests mostly compare ids or amounts. The clock
 * is faked and storage emptied before each test, because sessions and profiles are stored under
 * `KEY` and several rules depend on the date. Expected ids, their order and totals come from the
 * catalogue, so changing its entries can require changes here.
 */
const KEY = '/library/lorewick.db';
const t = createTranslator('en');
const at = (time: string) => new Date(time);
/**
 * A function rather than a constant, so that the context is built under the clock the running test
 * has set, not while the module loads.
 */
const nothing = () => buildMilestoneContext([], []);
const context = (some: Partial<MilestoneContext>): MilestoneContext => ({ ...nothing(), ...some });
const profile = (some: Partial<AuthorJourneyProfile> = {}) => ({ ...normalizeProfile(null), ...some });
/**
 * Sets only the list of unlocks. XP, titles and statistics stay at their defaults, as if the
 * milestones had never been paid for.
 */
const unlocked = (...ids: string[]) =>
  profile({ unlocks: ids.map((milestoneId) => ({ milestoneId, unlockedAt: '2026-01-01T00:00:00.000Z' })) });
/**
 * Reads ids from milestones and from entries that refer to one. Where both fields exist,
 * `milestoneId` wins.
 */
const ids = (entries: readonly { id?: string; milestoneId?: string }[]) =>
  entries.map(({ id, milestoneId }) => milestoneId ?? id);

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
  // A time without a zone is read as local time, so the tests about hours and days give the same
  // result in every time zone.
  vi.setSystemTime(at('2026-03-05T12:00:00'));
});
afterEach(() => vi.useRealTimers());

test('every name that the tables ask for has a text', () => {
  const names = [
    ...MILESTONE_CATALOG.map((milestone) => formatMilestoneLabel(t, milestone, 'en-US')),
    ...MILESTONE_CATALOG.flatMap(({ category, rarity }) => [
      t(`authorJourney.categories.${category}`),
      t(`authorJourney.rarity.${rarity}`),
    ]),
    ...RANK_TITLE_KEYS.map(([, key]) => t(`authorJourney.ranks.${key}`)),
    ...MILESTONE_CHAINS.map(({ labelKey }) => t(`authorJourney.chains.${labelKey}`)),
    ...EVOLUTION_TRACKS.map(({ labelKey }) => t(`authorJourney.evolution.${labelKey}`)),
    ...COLLECTION_DEFINITIONS.flatMap(({ labelKey, rewardBadgeKey }) => [
      t(`authorJourney.collections.${labelKey}`),
      t(`authorJourney.collectionBadges.${rewardBadgeKey}`),
    ]),
    ...JOURNEY_MAP_REGIONS.flatMap(({ labelKey, subtitleKey, unlocksKey }) =>
      [labelKey, subtitleKey, unlocksKey].map((key) => t(`authorJourney.map.regions.${key}`)),
    ),
  ];
  // A name that still contains its key path has no text, and one with an open brace has a
  // placeholder that wasn't filled.
  expect(names.filter((name) => /authorJourney|\{/.test(name))).toEqual([]);
  // Also proves that the list isn't empty and that numbers are grouped for the locale.
  expect(names).toContain('1,000,000 words');
});

test('measures books by what stands directly in them', () => {
  // Rows are drafts without words unless told otherwise; the cast leaves out the fields of a
  // document that aren't given here.
  const row = (
    id: string,
    type: string,
    parentId: string | null,
    wordCount = 0,
    some: Partial<DocumentRecord> = {},
  ) =>
    ({
      id,
      type,
      parentId,
      wordCount,
      status: 'draft',
      manuscriptStatus: 'draft',
      ...some,
    }) as JourneyDocument;
  const final = { status: 'final' } as const;
  // The 90,000 words of `p1` stand inside a part, so they don't make `parts` the longest
  // manuscript; `notes` is, with 20,000 from a scene directly in it.
  const documents = [
    row('whole', 'manuscript', null),
    row('w1', 'chapter', 'whole', 12_000, final),
    row('w2', 'chapter', 'whole', 0, final),
    row('half', 'manuscript', null),
    row('h1', 'chapter', 'half', 12_500, final),
    row('h2', 'chapter', 'half', 1, { status: 'revision' }),
    row('shelved', 'manuscript', null, 0, { status: 'archived' }),
    row('parts', 'manuscript', null),
    row('p', 'part', 'parts', 7),
    row('p1', 'chapter', 'p', 90_000),
    row('empty', 'part', 'parts'),
    row('notes', 'manuscript', null),
    row('scenes', 'scene', 'notes', 20_000, final),
  ];
  // The sum is 12,000 + 12,500 + 1 + 90,000 + 20,000 = 134,501, without the 7 words of the part
  // itself. Chapters with words are `w1`, `h1`, `h2` and `p1`. Completed are `w1`, `w2` and `h1`,
  // so an empty chapter counts but a final scene doesn't; `h2` joins them as revised. The archived
  // manuscript is still one of the five.
  expect(buildMilestoneContext(documents, [])).toMatchObject({
    maxManuscriptWords: 20_000,
    manuscriptsFinished: 2,
    partsCompleted: 1,
    chaptersWithWords: 4,
    chaptersCompleted: 3,
    chaptersRevised: 4,
    projectWords: 134_501,
    manuscriptCount: 5,
  });
});

describe('milestones unlock', () => {
  const find = (some: Partial<MilestoneContext>, of = profile()) =>
    ids(findNewlyUnlockedMilestones(context(some), of));

  test('one step of a chain at a time', () => {
    // Three days already satisfy 'streak-3', but its predecessor must be in the profile before the
    // call. Being unlocked by the same call isn't enough.
    const figures = { totalSessions: 3, currentStreak: 3 };
    expect(find(figures)).toEqual(['session-first']);
    expect(find(figures, unlocked('session-first'))).toEqual(['streak-3']);
  });

  // 01:00 lies within both ranges, 05:30 only within the early one, and 06:00 is already outside
  // it.
  test.each([
    ['01:00', ['hidden-night-owl', 'hidden-early-bird']],
    ['05:30', ['hidden-early-bird']],
    ['06:00', []],
  ])('for the hour, at %s', (time, expected) => {
    expect(find({ wordsToday: 1, now: at(`2026-03-05T${time}:00`) })).toEqual(expected);
  });

  test('for a return after thirty days', () => {
    const comeBackOn = (day: string) => {
      // Without this, the days stored for an earlier case would shorten the gap of the next one.
      localStorage.clear();
      for (const date of ['2026-01-01', day]) {
        vi.setSystemTime(at(`${date}T12:00:00`));
        createWritingSession(KEY).recordWordsAdded(1);
      }
      return find(buildMilestoneContext([], [], undefined, KEY)).includes('hidden-comeback');
    };
    // The gaps are 1, 30 and 31 days, so exactly thirty days aren't enough yet.
    expect([comeBackOn('2026-01-02'), comeBackOn('2026-01-31'), comeBackOn('2026-02-01')]).toEqual([
      false,
      false,
      true,
    ]);
  });

  test('again on another day, for nothing', () => {
    const owl = MILESTONE_CATALOG.filter(({ id }) => id === 'hidden-night-owl');
    const first = unlockMilestones(profile(), owl, at('2026-03-04T02:00:00'));
    // The stats have to be applied as well as the unlock, since `once` stands for a profile after
    // a complete reward.
    const once = applyMilestoneStats(first.profile, owl, at('2026-03-04T02:00:00'));
    const night = (now: string) => find({ wordsToday: 1, now: at(now) }, once).includes('hidden-night-owl');
    // Two hours later on the same day it isn't offered again; the next night it is.
    expect([night('2026-03-04T04:00:00'), night('2026-03-05T01:00:00')]).toEqual([false, true]);
    // The second unlock is recorded beside the first, which makes two entries, but it's worth 0 XP
    // instead of 100.
    const again = unlockMilestones(once, owl);
    expect([...first.rewards, ...again.rewards].map(({ xpAwarded }) => xpAwarded)).toEqual([100, 0]);
    expect(again.profile.unlocks).toHaveLength(2);
  });

  test('some only after a prestige', () => {
    // The words are the same in both calls, so only the prestige level can make the difference.
    const figures = { lifetimeWords: 500_000 };
    expect(find(figures)).not.toContain('hidden-prestige-whisper');
    expect(find(figures, profile({ prestigeLevel: 1 }))).toContain('hidden-prestige-whisper');
  });
});

describe('what comes next', () => {
  test('for a new author', () => {
    const now = nothing();
    const milestones = evaluateAllMilestones(now, profile());
    expect(ids(findNearUnlockHints(now, profile()))).toEqual([
      'lifetime-words-1',
      'session-first',
      'finisher-first-scene',
    ]);
    expect(ids(getCurrentMissions(milestones, now, profile()))).toEqual([
      'lifetime-words-1',
      'session-first',
      'project-first',
      'manuscript-first',
      'finisher-first-scene',
    ]);
    // The last five are the rank and the collections, so this expects exactly four collections.
    expect(ids(getAllMissions(milestones, now, profile())).slice(-5)).toEqual([
      'rank-progress',
      ...COLLECTION_DEFINITIONS.map(({ id }) => `collection:${id}`),
    ]);
    // Without a daily goal there are four bars, so the one for the rank still fits.
    expect(getJourneyProgressBars(now, profile()).map(({ id, target }) => [id, target])).toEqual([
      ['lifetime-words', 1],
      ['streak', 3],
      ['chapters', 1],
      ['rank', 100],
    ]);
    expect(getJourneyProgressBars(now, profile(), { dailyGoalWords: 500, wordsToday: 900 })[0]).toMatchObject(
      {
        id: 'daily-goal',
        current: 500,
      },
    );
  });

  test('hints are near, and a goal never counts beyond its end', () => {
    const hints = (words: number) =>
      ids(
        findNearUnlockHints(
          context({ lifetimeWords: words }),
          unlocked('lifetime-words-1', 'lifetime-words-100'),
          99,
        ),
      );
    // 4500 of 5000 is exactly 90 %, which is near enough; 4499 falls just short.
    expect(hints(4500)).toContain('lifetime-words-5000');
    expect(hints(4499)).not.toContain('lifetime-words-5000');
    const next = findNextMilestone(
      profile(),
      context({ lifetimeWords: 9 }),
      ({ rule }) => rule.type === 'lifetime_words',
    );
    expect(next).toMatchObject({ id: 'lifetime-words-1', current: 1, target: 1 });
  });

  test('begun milestones come by how near they are', () => {
    // The shares are 90 of 100, 500 of 1000 and 25 of 50. The last two are equal, so they keep the
    // order in which `evaluateAllMilestones` returned them.
    const figures = context({
      lifetimeWords: 90,
      projectWords: 500,
      totalSessions: 25,
      chaptersWithWords: 1,
    });
    const milestones = evaluateAllMilestones(figures, unlocked('lifetime-words-1', 'session-first'));
    expect(getInProgressJourneyMilestones(milestones).map(({ definition }) => definition.id)).toEqual([
      'lifetime-words-100',
      'project-words-1000',
      'sessions-50',
    ]);
  });
});

test('the map says why a place is locked', () => {
  const milestones = evaluateAllMilestones(nothing(), profile());
  const find = (id: string) => milestones.find(({ definition }) => definition.id === id);
  const reason = (id: string) => {
    const milestone = find(id);
    return milestone && getMapLockReasonLabel(milestone, t, 'en-US');
  };
  expect(reason('streak-3')).toBe('Locked until you finish “First writing session”');
  expect(reason('hidden-prestige-legend')).toBe('Requires Prestige ★1');
  // 1 of 37 is 2.7 %, shown as 3. The total counts only milestones placed on the map, not the
  // whole catalogue.
  expect(getMapProgress(evaluateAllMilestones(nothing(), unlocked('lifetime-words-1')))).toEqual({
    unlocked: 1,
    total: 37,
    percent: 3,
  });
  const visible = (id: string, path: string, status: string) => isMapNodeVisible(find(id), path, status);
  // 'streak-3' is hidden by 'available' because its chain still locks it. An id without a
  // milestone is invisible even when both filters are 'all'.
  expect([
    visible('hidden-marathon', 'achievements', 'all'),
    visible('session-first', 'achievements', 'all'),
    visible('session-first', 'sessions', 'available'),
    visible('streak-3', 'consistency', 'available'),
    visible('unknown', 'all', 'all'),
  ]).toEqual([true, false, true, false, false]);
});

describe('experience', () => {
  test('for milestones ends at the cap of a cycle, and a prestige makes room again', () => {
    // A cycle has room for 7800 bonus XP. From 7700, the first reward takes 60, the second only
    // the remaining 40 of its 100, and the third nothing, so the total grows by 100 to 27,600.
    const rewards = [60, 100, 50].map((xpAwarded, index) => ({ milestoneId: `${index}`, xpAwarded }));
    const paid = applyBonusXpBatch(profile({ cycleBonusXp: 7700, totalXp: 27_500 }), rewards);
    expect(paid.appliedByMilestoneId).toEqual({ 0: 60, 1: 40, 2: 0 });
    // `prestigeAuthorJourney` takes a database path, not a profile, so the profile has to be in
    // storage first.
    localStorage.setItem(`lorewick.author-journey:${KEY}`, JSON.stringify(paid.profile));
    expect(prestigeAuthorJourney(KEY)).toMatchObject({ prestigeLevel: 1, totalXp: 27_600, cycleBonusXp: 0 });
    // The second call leaves the level at 1: prestige can't be repeated straight away with the
    // same XP.
    expect(prestigeAuthorJourney(KEY)).toMatchObject({ prestigeLevel: 1 });
  });

  test('for a record comes once a day, and only for a record of that day', () => {
    // Events are detected against the profile before they are applied to it; afterwards the new
    // best would already be stored.
    const reward = (of: AuthorJourneyProfile, some: Partial<MilestoneContext>) => {
      const figures = context({ now: new Date(), ...some });
      return applyPersonalBestEvents(of, figures, detectPersonalBestEvents(of, figures));
    };
    // 99 words are too few for a reward and 150 earn one. 400 on the same day earn nothing more.
    // On the next day 900 is a new best, but with only 20 words written today it can't be from
    // that day, so it's stored without XP.
    const small = reward(profile(), { maxDayWords: 99, wordsToday: 99 });
    const large = reward(small.profile, { maxDayWords: 150, wordsToday: 150 });
    const larger = reward(large.profile, { maxDayWords: 400, wordsToday: 400 });
    const old = reward(larger.profile, { maxDayWords: 900, wordsToday: 20, now: at('2026-03-06T12:00:00') });
    expect([small, large, larger, old].map(({ appliedEvents }) => appliedEvents.length)).toEqual([
      0, 1, 0, 0,
    ]);
    expect(old.profile).toMatchObject({ totalXp: 150, personalBests: { bestDayWords: 900 } });
  });

  test('for a collection comes once, even without room', () => {
    const [first] = COLLECTION_DEFINITIONS;
    // 7800 is the full bonus of a cycle, so none of the 250 XP can be added. The collection still
    // counts as claimed and isn't offered again later.
    const complete = { ...unlocked(...(first?.milestoneIds ?? [])), cycleBonusXp: 7800 };
    expect(getUnclaimedCollectionIds(complete)).toEqual([first?.id]);
    const claimed = claimCollectionRewards(complete, getUnclaimedCollectionIds(complete), {
      [first?.id ?? '']: 250,
    });
    expect(claimed.totalXp).toBe(0);
    expect(getUnclaimedCollectionIds(claimed)).toEqual([]);
  });

  test('of a season begins anew with the quarter', () => {
    // Within the quarter 40 is added to 500. One minute later the second quarter has begun, the
    // 500 are dropped and the new season starts with the 40.
    expect(syncSeason('2026-Q1', 500, 40, at('2026-03-31T23:59:00'))).toEqual({
      seasonId: '2026-Q1',
      seasonXp: 540,
    });
    expect(syncSeason('2026-Q1', 500, 40, at('2026-04-01T00:00:00'))).toEqual({
      seasonId: '2026-Q2',
      seasonXp: 40,
    });
  });
});

test('titles last their days, and old ones are found by their label', () => {
  const give = (...given: string[]) =>
    applyMilestoneStats(
      profile(),
      given.flatMap((id) => MILESTONE_BY_ID.get(id) ?? []),
    );
  const titled = give('streak-30', 'lifetime-words-50000');
  // The title was given at noon on 5 March and lasts seven days, until noon on 12 March. It's also
  // the one shown of the two milestones given, and once it has ended the other doesn't take its
  // place.
  expect(getActiveDynamicTitleId(titled, at('2026-03-12T11:59:00'))).toBe('streak-30');
  expect(getActiveDynamicTitleId(titled, at('2026-03-12T12:01:00'))).toBeNull();
  // Several milestones share this label. The profile decides which one is meant; without a profile
  // it's 'streak-7'.
  expect(resolveMilestoneForDynamicTitle('streakLongest', give('streak-14'))?.id).toBe('streak-14');
  expect(resolveMilestoneForDynamicTitle('streakLongest')?.id).toBe('streak-7');
  expect(resolveMilestoneForDynamicTitle('nothing')).toBeUndefined();
});

test('a damaged member of a profile costs only itself', () => {
  const unlock = { milestoneId: 'streak-3', unlockedAt: '2026-01-01T00:00:00.000Z' };
  const card = { documentId: 'b', title: 'Book', completedAt: '2026-01-01T00:00:00.000Z' };
  // Values of the wrong type are dropped, not converted: '1' doesn't become a prestige level, nor
  // '12' a peak. Entries without their time disappear, while valid neighbours in the same list or
  // record stay.
  expect(
    normalizeProfile({
      totalXp: 12,
      prestigeLevel: '1',
      unlocks: [unlock, { milestoneId: 'streak-7' }, null],
      personalBestAwardDates: { bestDayWords: '2026-01-01', longestStreak: 3, other: '2026-01-01' },
      wordCreditPeakByDocument: { a: 5, b: '12' },
      legacyManuscripts: [{ ...card, statusKey: 'finished', other: 1 }, { title: 'No time' }],
    }),
  ).toEqual({
    ...normalizeProfile(null),
    totalXp: 12,
    unlocks: [unlock],
    personalBestAwardDates: { bestDayWords: '2026-01-01' },
    wordCreditPeakByDocument: { a: 5 },
    legacyManuscripts: [
      expect.objectContaining({ ...card, projectId: '', wordCount: 0, statusKey: 'draftComplete' }),
    ],
  });
});
