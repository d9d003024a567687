/** Rewards: XP, titles and collections. The functions never modify a profile in place, and store nothing. */

import { addDays, getLocalDateKey } from '../session/dates';
import { COLLECTION_DEFINITIONS, type MilestoneDefinition, type MilestoneRarity } from './catalogue';
import { DAILY_FORTUNE_XP } from './fortune';
import { MAX_LEVEL_XP } from './levels';
import {
  type AuthorJourneyProfile,
  PERSONAL_BEST_KINDS,
  type PersonalBestKind,
  type PersonalBests,
} from './profile';
import { type MilestoneContext, type MilestoneUnlockReward, unlockedIdsOf } from './rules';

/** The cap on bonus XP, i.e. on all XP that isn't for written words, in one prestige cycle. */
const MAX_BONUS_XP_PER_CYCLE = Math.floor(MAX_LEVEL_XP * 0.3);
const PERSONAL_BEST_XP = 150;
const MIN_BEST_DAY_RECORD_WORDS = 100;

export const getRemainingBonusXp = ({ cycleBonusXp }: AuthorJourneyProfile): number =>
  Math.max(0, MAX_BONUS_XP_PER_CYCLE - cycleBonusXp);

export const resetCycleXpCounters = (profile: AuthorJourneyProfile): AuthorJourneyProfile => ({
  ...profile,
  cycleBonusXp: 0,
  cycleWordXp: 0,
});

export const applyWordXp = (
  profile: AuthorJourneyProfile,
  wordXpGained: number,
  nextTotalXp: number,
  wordXpRemainder: number,
): AuthorJourneyProfile =>
  wordXpGained > 0
    ? {
        ...profile,
        totalXp: nextTotalXp,
        wordXpRemainder,
        cycleWordXp: profile.cycleWordXp + wordXpGained,
      }
    : { ...profile, wordXpRemainder };

/** Adds as much XP as the cap on bonus XP allows. */
function applyBonusXp(
  profile: AuthorJourneyProfile,
  requestedXp: number,
): { profile: AuthorJourneyProfile; xpApplied: number } {
  const xpApplied = Math.min(Math.max(0, requestedXp), getRemainingBonusXp(profile));
  if (xpApplied === 0) return { profile, xpApplied };
  const { totalXp, cycleBonusXp } = profile;
  return {
    profile: { ...profile, totalXp: totalXp + xpApplied, cycleBonusXp: cycleBonusXp + xpApplied },
    xpApplied,
  };
}

export function applyBonusXpBatch(profile: AuthorJourneyProfile, rewards: readonly MilestoneUnlockReward[]) {
  const appliedByMilestoneId: Record<string, number> = {};
  let totalApplied = 0;
  let rewarded = profile;
  for (const { milestoneId, xpAwarded } of rewards) {
    const paid = applyBonusXp(rewarded, xpAwarded);
    rewarded = paid.profile;
    appliedByMilestoneId[milestoneId] = paid.xpApplied;
    totalApplied += paid.xpApplied;
  }
  return { profile: rewarded, totalApplied, appliedByMilestoneId };
}

export interface PersonalBestEvent {
  kind: PersonalBestKind;
  previous: number;
  current: number;
  rewardXp: number;
}

function getPersonalBestRewardXp(kind: PersonalBestKind, previous: number, current: number): number {
  const isTooSmall = kind === 'bestDayWords' && current < MIN_BEST_DAY_RECORD_WORDS;
  return current > previous && !isTooSmall ? PERSONAL_BEST_XP : 0;
}

/** For each kind of personal best: the best figure of the whole history, and today's. */
const recordFigures = (
  context: MilestoneContext,
): Record<PersonalBestKind, { best: number; today: number }> => ({
  longestSessionMinutes: { best: context.longestSessionMinutes, today: context.minutesToday },
  bestDayWords: { best: context.maxDayWords, today: context.wordsToday },
  longestStreak: { best: context.longestStreak, today: context.currentStreak },
});

/** Personal bests that were set today. Each kind is rewarded only once a day, even if it is improved again. */
export function detectPersonalBestEvents(
  { personalBests, personalBestAwardDates }: AuthorJourneyProfile,
  context: MilestoneContext,
): PersonalBestEvent[] {
  const figures = recordFigures(context);
  return PERSONAL_BEST_KINDS.flatMap((kind) => {
    const { best, today } = figures[kind];
    const previous = personalBests[kind];
    const rewardXp = getPersonalBestRewardXp(kind, previous, best);
    const isOfToday = today > 0 && today === best;
    const isRewarded = personalBestAwardDates[kind] === getLocalDateKey(context.now);
    return isOfToday && rewardXp > 0 && !isRewarded ? [{ kind, previous, current: best, rewardXp }] : [];
  });
}

export function applyPersonalBestEvents(
  profile: AuthorJourneyProfile,
  context: MilestoneContext,
  events: readonly PersonalBestEvent[],
): { profile: AuthorJourneyProfile; appliedEvents: PersonalBestEvent[] } {
  const today = getLocalDateKey(context.now);
  const figures = recordFigures(context);
  const personalBests: PersonalBests = { ...profile.personalBests };
  for (const kind of PERSONAL_BEST_KINDS)
    personalBests[kind] = Math.max(personalBests[kind], figures[kind].best);

  let rewarded: AuthorJourneyProfile = { ...profile, personalBests };
  const appliedEvents: PersonalBestEvent[] = [];
  for (const event of events) {
    if (rewarded.personalBestAwardDates[event.kind] === today) continue;
    const paid = applyBonusXp(rewarded, event.rewardXp);
    const personalBestAwardDates = { ...rewarded.personalBestAwardDates, [event.kind]: today };
    rewarded = { ...paid.profile, personalBestAwardDates };
    if (paid.xpApplied > 0) appliedEvents.push({ ...event, rewardXp: paid.xpApplied });
  }
  return { profile: rewarded, appliedEvents };
}

/** The label key, if the author gets this milestone's name as a title for some days; otherwise null. */
const getDynamicTitleForMilestone = (milestone: MilestoneDefinition): string | null =>
  milestone.hidden ||
  milestone.rarity === 'epic' ||
  milestone.rarity === 'legendary' ||
  milestone.id.startsWith('streak-')
    ? milestone.labelKey
    : null;

const TITLE_DAYS: Partial<Record<MilestoneRarity, number>> = { legendary: 14, epic: 7 };
const getDynamicTitleDurationDays = ({ rarity }: MilestoneDefinition): number => TITLE_DAYS[rarity] ?? 3;

export function getActiveDynamicTitleId(
  { dynamicTitleId, dynamicTitleExpiresAt }: AuthorJourneyProfile,
  now = new Date(),
): string | null {
  const isActive = dynamicTitleExpiresAt !== null && Date.parse(dynamicTitleExpiresAt) >= now.getTime();
  return isActive ? dynamicTitleId || null : null;
}

/** Counts how often each milestone was unlocked. The last new one that gives a title sets the author's title. */
export function applyMilestoneStats(
  profile: AuthorJourneyProfile,
  newlyUnlocked: readonly MilestoneDefinition[],
  now = new Date(),
): AuthorJourneyProfile {
  if (newlyUnlocked.length === 0) return profile;
  const milestoneStats = { ...profile.milestoneStats };
  for (const { id } of newlyUnlocked)
    milestoneStats[id] = {
      unlockCount: (milestoneStats[id]?.unlockCount ?? 0) + 1,
      lastUnlockedAt: now.toISOString(),
    };
  const titled = newlyUnlocked.findLast(getDynamicTitleForMilestone);
  return {
    ...profile,
    milestoneStats,
    ...(titled && {
      dynamicTitleId: titled.id,
      dynamicTitleExpiresAt: addDays(now, getDynamicTitleDurationDays(titled)).toISOString(),
    }),
  };
}

/** The collections that are complete but not rewarded yet. */
export function getUnclaimedCollectionIds(profile: AuthorJourneyProfile): string[] {
  const unlockedIds = unlockedIdsOf(profile);
  return COLLECTION_DEFINITIONS.filter(
    ({ id, milestoneIds }) =>
      !profile.collectionRewardsClaimed.includes(id) &&
      milestoneIds.every((milestoneId) => unlockedIds.has(milestoneId)),
  ).map(({ id }) => id);
}

/** A collection counts as claimed even if the cap on bonus XP leaves no reward. */
export function claimCollectionRewards(
  profile: AuthorJourneyProfile,
  collectionIds: readonly string[],
  rewardXpByCollection: Readonly<Record<string, number>>,
): AuthorJourneyProfile {
  return collectionIds.reduce(
    (rewarded, id) =>
      rewarded.collectionRewardsClaimed.includes(id)
        ? rewarded
        : {
            ...applyBonusXp(rewarded, rewardXpByCollection[id] ?? 0).profile,
            collectionRewardsClaimed: [...rewarded.collectionRewardsClaimed, id],
          },
    profile,
  );
}

export const getCollectionXpApplied = (before: AuthorJourneyProfile, after: AuthorJourneyProfile): number =>
  after.cycleBonusXp - before.cycleBonusXp;

/** The fortune counts as claimed for the day even if the cap on bonus XP leaves no reward. */
export function claimDailyFortune(
  profile: AuthorJourneyProfile,
  todayKey: string,
  xp = DAILY_FORTUNE_XP,
): { profile: AuthorJourneyProfile; xpApplied: number } {
  if (profile.claimedFortuneDate === todayKey) return { profile, xpApplied: 0 };
  const paid = applyBonusXp(profile, xp);
  return { profile: { ...paid.profile, claimedFortuneDate: todayKey }, xpApplied: paid.xpApplied };
}
