/** Hints and missions: what the author could achieve next. */
import {
  COLLECTION_DEFINITIONS,
  type LabelParams,
  MILESTONE_CATALOG,
  type MilestoneDefinition,
  type MilestoneRarity,
} from './catalogue';
import { DAILY_FORTUNE_XP, isFortuneClaimable } from './fortune';
import { getLevelForXp, getPrestigeCycleXp, getRankForLevel } from './levels';
import type { AuthorJourneyProfile } from './profile';
import {
  type EvaluatedMilestone,
  getRuleProgress,
  isChainMilestoneAvailable,
  isPrestigeRequirementMet,
  type MilestoneContext,
  unlockedIdsOf,
} from './rules';

type JourneyUnit = 'words' | 'days' | 'chapters' | 'minutes' | 'sessions';

/** A milestone that is almost reached. */
export interface NearUnlockHint {
  /**
   * The text key of the name is `labelKey`, while this id is what the unlock records in the
   * profile refer to.
   */
  milestoneId: string;
  labelKey: string;
  labelParams?: LabelParams;
  /**
   * Counted in `unit`. It is above 0 and at most the `hintWithin` of the rule type, since a
   * milestone outside that range yields no hint.
   */
  remaining: number;
  unit: JourneyUnit;
  rewardXp: number;
}

export interface JourneyMission {
  id: string;
  kind: 'milestone' | 'rank' | 'streak' | 'fortune' | 'collection';
  /** The text key below "authorJourney.milestones", ".missions" or ".collections", depending on `kind`. */
  labelKey: string;
  labelParams?: LabelParams;
  /**
   * For milestones, ranks, collections and streaks this is `target - progress`. The fortune
   * mission differs: it has 1 remaining while its progress is already 1 of 1.
   */
  remaining: number;
  /**
   * Left out for ranks, fortunes and collections, and for milestones whose rule type is missing
   * from `UNITS` or has `isMissionUnit: false`.
   */
  unit?: JourneyUnit;
  /**
   * The nominal reward. Fortune and collection rewards are paid through `applyBonusXp`, so the cap
   * per prestige cycle can make the paid amount smaller. A rank mission has 0 here.
   */
  rewardXp: number;
  /** The complete text key of the reward's name, e.g. a rarity, a badge or the current rank. */
  rewardLabelKey: string;
  progress: number;
  target: number;
  /** Only set if `kind` is "milestone". */
  milestoneId?: string;
  rarity?: MilestoneRarity;
}

/** By type of milestone rule: unit, whether missions show it, and how much may be missing for a `NearUnlockHint`. */
const UNITS: Readonly<Record<string, { unit: JourneyUnit; hintWithin?: number; isMissionUnit?: false }>> = {
  lifetime_words: { unit: 'words', hintWithin: 500 },
  project_words: { unit: 'words', hintWithin: 500 },
  words_today: { unit: 'words', hintWithin: 500 },
  max_day_words: { unit: 'words', hintWithin: 500 },
  manuscript_words: { unit: 'words', hintWithin: 500 },
  current_streak: { unit: 'days', hintWithin: 3 },
  longest_streak: { unit: 'days', hintWithin: 3 },
  chapters_with_words: { unit: 'chapters', hintWithin: 2 },
  chapters_completed: { unit: 'chapters', hintWithin: 2 },
  scenes_with_words: { unit: 'chapters', hintWithin: 2, isMissionUnit: false },
  scenes_completed: { unit: 'chapters', hintWithin: 2, isMissionUnit: false },
  minutes_today: { unit: 'minutes', hintWithin: 30 },
  total_writing_minutes: { unit: 'minutes', hintWithin: 30 },
  total_sessions: { unit: 'sessions', hintWithin: 3 },
  manuscripts_published: { unit: 'sessions', hintWithin: 3, isMissionUnit: false },
  manuscripts_finished: { unit: 'sessions', hintWithin: 3, isMissionUnit: false },
  parts_completed: { unit: 'chapters', hintWithin: 1 },
  chapters_revised: { unit: 'chapters', hintWithin: 1 },
  location_count: { unit: 'chapters', hintWithin: 1 },
  character_count: { unit: 'chapters' },
};

const toHint = (definition: MilestoneDefinition, remaining: number, unit: JourneyUnit): NearUnlockHint => ({
  milestoneId: definition.id,
  labelKey: definition.labelKey,
  labelParams: definition.labelParams,
  remaining,
  unit,
  rewardXp: definition.xp,
});

/** The milestones that are almost reached, nearest first. */
export function findNearUnlockHints(
  context: MilestoneContext,
  profile: AuthorJourneyProfile,
  limit = 3,
): NearUnlockHint[] {
  const unlockedIds = unlockedIdsOf(profile);
  const hints = MILESTONE_CATALOG.flatMap((definition) => {
    const { id, rule, hidden } = definition;
    // All four conditions must hold. A hidden milestone gets no hint however close it is, so that
    // the hint doesn't reveal it.
    const isOpen =
      !hidden &&
      !unlockedIds.has(id) &&
      isPrestigeRequirementMet(definition, profile) &&
      isChainMilestoneAvailable(id, unlockedIds);
    // A rule type without an entry has no unit and so never gives a hint. An entry without
    // `hintWithin`, such as `character_count`, falls back to 0, which no positive remainder can
    // satisfy.
    const { unit, hintWithin = 0 } = UNITS[rule.type] ?? {};
    const { progress, target } = getRuleProgress(rule, context);
    const remaining = target - progress;
    // With a target of 10,000 lifetime words, 9,600 words leave 400 and give a hint, while 9,400
    // leave 600, which is over the limit of 500. A remainder of 0 or less is dropped too.
    return isOpen && unit && remaining > 0 && remaining <= hintWithin
      ? [toHint(definition, remaining, unit)]
      : [];
  });
  // The bare numbers are compared whatever their unit, so 2 missing days come before 400 missing
  // words. Ties stay in catalogue order because the sort is stable. The cut must follow the sort,
  // or near milestones late in the catalogue would be lost.
  return hints.sort((left, right) => left.remaining - right.remaining).slice(0, limit);
}

/** Null if the milestone is reached, locked or secret. */
function buildMilestoneMission(milestone: EvaluatedMilestone): JourneyMission | null {
  // The lock flags come ready-made with the evaluated milestone, whereas `findNearUnlockHints`
  // works them out from the profile.
  const { definition, progress, target } = milestone;
  const remaining = Math.max(0, target - progress);
  const isClosed = milestone.unlocked || milestone.chainLocked || milestone.prestigeLocked;
  if (isClosed || definition.hidden || remaining === 0) return null;
  // Unlike in `findNearUnlockHints`, a missing or unsuitable unit doesn't drop the milestone. The
  // mission is still built, just without a unit, so that a number of scenes isn't shown as
  // chapters.
  const { unit, isMissionUnit = true } = UNITS[definition.rule.type] ?? {};
  return {
    id: `milestone:${definition.id}`,
    kind: 'milestone',
    labelKey: definition.labelKey,
    labelParams: definition.labelParams,
    remaining,
    unit: isMissionUnit ? unit : undefined,
    rewardXp: definition.xp,
    rewardLabelKey: `authorJourney.rarity.${definition.rarity}`,
    progress,
    target,
    milestoneId: definition.id,
    rarity: definition.rarity,
  };
}

/**
 * Measures progress within the current level, using only the XP of the current prestige cycle. If
 * a level runs from 1,000 to 1,500 XP and the cycle has 1,200, progress is 200 of 500 and 300
 * remain. All three thresholds must therefore be on the scale of `cycleXp`, not of `totalXp`.
 */
function rankMission({ totalXp, prestigeLevel }: AuthorJourneyProfile): JourneyMission[] {
  const cycleXp = getPrestigeCycleXp(totalXp, prestigeLevel);
  const { titleKey, xpForLevel, xpForNextLevel } = getRankForLevel(getLevelForXp(cycleXp));
  // Without a next level there is nothing to aim for. The empty list adds nothing when
  // `buildMissionList` spreads it.
  if (xpForNextLevel === null) return [];
  return [
    {
      id: 'rank-progress',
      kind: 'rank',
      labelKey: 'rankMission',
      labelParams: { rank: titleKey },
      remaining: xpForNextLevel - cycleXp,
      rewardXp: 0,
      rewardLabelKey: `authorJourney.ranks.${titleKey}`,
      progress: cycleXp - xpForLevel,
      target: xpForNextLevel - xpForLevel,
    },
  ];
}

/**
 * A streak of 4 days gives a mission for day 5. Without a running streak there is none. Only
 * `currentStreak` is looked at, so progress is 0 of 1 whenever the mission is shown.
 */
const streakMission = ({ currentStreak }: MilestoneContext): JourneyMission[] =>
  currentStreak > 0
    ? [
        {
          id: 'streak-maintain',
          kind: 'streak',
          labelKey: 'streakMission',
          labelParams: { days: currentStreak + 1 },
          remaining: 1,
          unit: 'days',
          rewardXp: 30,
          rewardLabelKey: 'authorJourney.rarity.rare',
          progress: 0,
          target: 1,
        },
      ]
    : [];

/**
 * Appears only while the fortune can be claimed, which depends on the last claim, today's words
 * and the current time. The target is therefore already met, and what remains is the claim itself.
 */
const fortuneMission = (
  { wordsToday, now }: MilestoneContext,
  { claimedFortuneDate }: AuthorJourneyProfile,
): JourneyMission[] =>
  isFortuneClaimable(claimedFortuneDate, wordsToday, now)
    ? [
        {
          id: 'fortune-claim',
          kind: 'fortune',
          labelKey: 'fortuneMission',
          remaining: 1,
          rewardXp: DAILY_FORTUNE_XP,
          rewardLabelKey: 'authorJourney.fortune.title',
          progress: 1,
          target: 1,
        },
      ]
    : [];

function collectionMissions(profile: AuthorJourneyProfile): JourneyMission[] {
  const unlockedIds = unlockedIdsOf(profile);
  return COLLECTION_DEFINITIONS.flatMap((collection) => {
    const { id, labelKey, milestoneIds, rewardXp, rewardBadgeKey } = collection;
    // Filtering the collection's own list, not the unlock records, counts a repeatable milestone
    // once even if it was unlocked several times.
    const progress = milestoneIds.filter((milestoneId) => unlockedIds.has(milestoneId)).length;
    const target = milestoneIds.length;
    // A complete collection is no longer a mission even if its reward is unclaimed;
    // `getUnclaimedCollectionIds` finds those. A claimed one stays out even if its list holds a
    // milestone that isn't unlocked.
    if (profile.collectionRewardsClaimed.includes(id) || progress === target) return [];
    return {
      id: `collection:${id}`,
      kind: 'collection',
      labelKey,
      remaining: target - progress,
      rewardXp,
      rewardLabelKey: `authorJourney.collectionBadges.${rewardBadgeKey}`,
      progress,
      target,
    } satisfies JourneyMission;
  });
}

/** Milestones, nearest first, and then all other missions, up to the limit. */
function buildMissionList(
  milestones: readonly EvaluatedMilestone[],
  context: MilestoneContext,
  profile: AuthorJourneyProfile,
  limit = Number.POSITIVE_INFINITY,
): JourneyMission[] {
  // Only the milestones are sorted; the other kinds follow in fixed order. Since the cut comes
  // last, 5 open milestones with a limit of 5 leave no room for rank, streak, fortune or
  // collections. `flatMap` drops the null results and makes a new array, so sorting doesn't
  // reorder the caller's `milestones`.
  return [
    ...milestones
      .flatMap((milestone) => buildMilestoneMission(milestone) ?? [])
      .sort((left, right) => left.remaining - right.remaining),
    ...rankMission(profile),
    ...streakMission(context),
    ...fortuneMission(context, profile),
    ...collectionMissions(profile),
  ].slice(0, limit);
}

export const getCurrentMissions = (
  milestones: readonly EvaluatedMilestone[],
  context: MilestoneContext,
  profile: AuthorJourneyProfile,
  limit = 5,
): JourneyMission[] => buildMissionList(milestones, context, profile, limit);

export const getAllMissions = (
  milestones: readonly EvaluatedMilestone[],
  context: MilestoneContext,
  profile: AuthorJourneyProfile,
): JourneyMission[] => buildMissionList(milestones, context, profile);
