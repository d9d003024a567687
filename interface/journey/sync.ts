/** Checks what the author has achieved since the last call, and stores the changed profile. */

import { getLocalDateKey } from '../session/dates';
import { COLLECTION_DEFINITIONS, type MilestoneDefinition } from './catalogue';
import { afterStored, storeTogether } from './entry';
import { fingerprintInputs } from './fingerprint';
import { isFortuneClaimable } from './fortune';
import { createWritingSession } from './history';
import { detectLegacyManuscripts } from './legacyManuscripts';
import { addWordActivityXp, canPrestige, getAuthorRank, type RankTitleKey } from './levels';
import {
  type AuthorJourneyProfile,
  areSameProfiles,
  type LegacyManuscript,
  notifyAuthorJourneyChanged,
  readAuthorJourneyProfile,
  writeAuthorJourneyProfile,
} from './profile';
import {
  applyBonusXpBatch,
  applyMilestoneStats,
  applyPersonalBestEvents,
  applyWordXp,
  claimCollectionRewards,
  claimDailyFortune,
  detectPersonalBestEvents,
  getCollectionXpApplied,
  getRemainingBonusXp,
  getUnclaimedCollectionIds,
  type PersonalBestEvent,
  resetCycleXpCounters,
} from './rewards';
import {
  buildMilestoneContext,
  findNewlyUnlockedMilestones,
  type JourneyDocument,
  type MilestoneContext,
  unlockMilestones,
} from './rules';
import { syncSeason } from './seasons';
import type { StoryBibleCounts } from './storyBibleCounts';
import { syncWordCreditPeaks } from './wordCredit';

/** The XP that was actually added, after the cap on bonus XP. */
interface XpBreakdown {
  wordXp: number;
  milestoneXp: number;
  collectionXp: number;
  personalBestXp: number;
  /**
   * What is left under the cap after this call, read from the resulting profile.
   */
  bonusXpCapRemaining: number;
}

interface JourneySyncExtras {
  collectionRewardIds: string[];
  personalBestEvents: PersonalBestEvent[];
  /** Whether the rank's title changed, not only the level. */
  rankAdvanced: boolean;
  previousRankTitleKey: RankTitleKey;
  /**
   * Null unless `rankAdvanced` is true.
   */
  newRankTitleKey: RankTitleKey | null;
  /**
   * Filled in even when nothing was evaluated, as it depends only on the last claim, today's words
   * and the time.
   */
  fortuneAvailable: boolean;
  legacyAdded: LegacyManuscript[];
  /**
   * XP by milestone id, as applied and not as listed in the catalogue.
   */
  milestoneXpAwarded: Readonly<Record<string, number>>;
  xpBreakdown: XpBreakdown;
}

export interface JourneySyncResult {
  profile: AuthorJourneyProfile;
  newlyUnlocked: MilestoneDefinition[];
  wordXpGained: number;
  milestoneXpGained: number;
  extras: JourneySyncExtras;
}

interface SyncOptions {
  storyBible?: StoryBibleCounts;
  /** For a workspace that was just opened: stores its present state for comparison, and unlocks nothing. */
  bootstrap?: boolean;
}

const rankTitleOf = ({ totalXp, prestigeLevel }: AuthorJourneyProfile): RankTitleKey =>
  getAuthorRank(totalXp, prestigeLevel).titleKey;

/** Throws when the storage is full; then nothing has changed. */
export function syncAuthorJourney(
  databasePath: string | null,
  documents: readonly JourneyDocument[],
  projects: readonly { id: string }[],
  wordsAdded = 0,
  { storyBible, bootstrap = false }: SyncOptions = {},
): JourneySyncResult {
  const initial = readAuthorJourneyProfile(databasePath);
  // Taken before any XP is added, so that the later comparison covers words, milestones and
  // collections together.
  const previousRankTitleKey = rankTitleOf(initial);
  // The stored remainder goes in and the new one is put into the profile below, so it carries over
  // from one call to the next.
  const words = addWordActivityXp(initial.totalXp, initial.wordXpRemainder, wordsAdded);
  const credited = applyWordXp(
    syncWordCreditPeaks(initial, documents),
    ...([words.xpGained, words.totalXp, words.wordXpRemainder] as const),
  );
  const context = buildMilestoneContext(documents, projects, storyBible, databasePath);
  // Identifies everything the evaluation depends on besides new words. A later call with the same
  // fingerprint and no added words can skip the evaluation.
  const evaluatedInputs = fingerprintInputs(initial.writingHistory, documents, projects, storyBible);
  const known = initial.evaluatedInputs;
  // A profile without a fingerprint counts as unchanged: this call only stores one to compare
  // with. Zero or negative `wordsAdded` doesn't force an evaluation, but a changed fingerprint
  // does, for example after a document was added.
  const isUnchanged = wordsAdded <= 0 && (known === undefined || known === evaluatedInputs);
  // The new fingerprint goes in even if the evaluation is skipped; otherwise the next call would
  // have nothing to compare with.
  const current = { ...credited, evaluatedInputs };

  // Skipping leaves out milestones, personal bests, collections, legacy manuscripts and the
  // season. The word XP and credit peaks in `current` are kept all the same.
  const evaluation =
    !databasePath || bootstrap || isUnchanged
      ? withoutEvaluation(current)
      : evaluate(current, documents, context, storyBible, words.xpGained);
  const { profile, ...found } = evaluation;
  // Changes without an evaluation are stored silently, because `isEvaluated` also decides whether
  // listeners are told.
  if (databasePath) storeChanges(databasePath, initial, profile, evaluation.isEvaluated);

  const title = rankTitleOf(profile);
  const rankAdvanced = evaluation.isEvaluated && title !== previousRankTitleKey;
  return {
    profile,
    newlyUnlocked: found.newlyUnlocked,
    wordXpGained: words.xpGained,
    milestoneXpGained: found.milestoneXp,
    extras: {
      collectionRewardIds: found.collectionRewardIds,
      personalBestEvents: found.personalBestEvents,
      rankAdvanced,
      previousRankTitleKey,
      newRankTitleKey: rankAdvanced ? title : null,
      fortuneAvailable: isFortuneClaimable(profile.claimedFortuneDate, context.wordsToday, context.now),
      legacyAdded: found.legacyAdded,
      milestoneXpAwarded: found.milestoneXpAwarded,
      xpBreakdown: {
        wordXp: words.xpGained,
        milestoneXp: found.milestoneXp,
        collectionXp: found.collectionXp,
        personalBestXp: found.personalBestXp,
        bonusXpCapRemaining: getRemainingBonusXp(profile),
      },
    },
  };
}

/**
 * Skipped and completed evaluations share this shape, so the caller builds its result in one way.
 */
interface Evaluation {
  isEvaluated: boolean;
  profile: AuthorJourneyProfile;
  newlyUnlocked: MilestoneDefinition[];
  milestoneXp: number;
  milestoneXpAwarded: Record<string, number>;
  collectionXp: number;
  collectionRewardIds: string[];
  personalBestXp: number;
  personalBestEvents: PersonalBestEvent[];
  legacyAdded: LegacyManuscript[];
}

const withoutEvaluation = (profile: AuthorJourneyProfile): Evaluation => ({
  isEvaluated: false,
  profile,
  newlyUnlocked: [],
  milestoneXp: 0,
  milestoneXpAwarded: {},
  collectionXp: 0,
  collectionRewardIds: [],
  personalBestXp: 0,
  personalBestEvents: [],
  legacyAdded: [],
});

/**
 * The full reward by collection id. What is really paid can be less because of the cap.
 */
const COLLECTION_XP = Object.fromEntries(COLLECTION_DEFINITIONS.map(({ id, rewardXp }) => [id, rewardXp]));

/** Personal bests come first, then milestones, then collections: all their rewards share the cap on bonus XP. */
function evaluate(
  profile: AuthorJourneyProfile,
  documents: readonly JourneyDocument[],
  context: MilestoneContext,
  storyBible: StoryBibleCounts | undefined,
  wordXp: number,
): Evaluation {
  // Unlocking, titles and the season use the one moment held in the context, so they can't fall on
  // different days.
  const { now } = context;
  // Each step from here on takes the profile returned by the step before. Passing an earlier one
  // would lose the rewards in between.
  const records = applyPersonalBestEvents(profile, context, detectPersonalBestEvents(profile, context));
  // Sums the applied events, not the detected ones, so that the figure matches what the profile
  // received.
  const personalBestXp = records.appliedEvents.reduce((sum, { rewardXp }) => sum + rewardXp, 0);

  const newlyUnlocked = findNewlyUnlockedMilestones(context, records.profile);
  const unlocked = unlockMilestones(records.profile, newlyUnlocked, now);
  const paid = applyBonusXpBatch(unlocked.profile, unlocked.rewards);
  const titled = applyMilestoneStats(paid.profile, newlyUnlocked, now);

  // Read after the milestones are unlocked, so a collection completed by this very call is claimed
  // at once.
  const collectionRewardIds = getUnclaimedCollectionIds(titled);
  const collected = claimCollectionRewards(titled, collectionRewardIds, COLLECTION_XP);
  // Derived by comparing the profiles before and after the claim, which accounts for the cap.
  const collectionXp = getCollectionXpApplied(titled, collected);

  const legacyAdded = detectLegacyManuscripts(documents, collected, context, storyBible);
  // The season gets only XP that was really added. With 12 for words, 50 for milestones, 0 for
  // collections and 10 for personal bests it is 72.
  const xpGained = wordXp + paid.totalApplied + collectionXp + personalBestXp;
  // The season's fields are spread last, so they replace the older ones from `collected`.
  return {
    isEvaluated: true,
    profile: {
      ...collected,
      legacyManuscripts: [...collected.legacyManuscripts, ...legacyAdded],
      ...syncSeason(collected.seasonId, collected.seasonXp, xpGained, now),
    },
    newlyUnlocked,
    milestoneXp: paid.totalApplied,
    milestoneXpAwarded: paid.appliedByMilestoneId,
    collectionXp,
    collectionRewardIds,
    personalBestXp,
    personalBestEvents: records.appliedEvents,
    legacyAdded,
  };
}

function storeChanges(
  databasePath: string,
  initial: AuthorJourneyProfile,
  profile: AuthorJourneyProfile,
  isNews: boolean,
): void {
  // Equal profiles cause neither a write nor a notification, which keeps frequent calls cheap.
  if (areSameProfiles(profile, initial)) return;
  storeTogether(databasePath, () => {
    writeAuthorJourneyProfile(databasePath, profile);
    // Reached only once the write has returned, so a write that throws announces nothing.
    if (isNews) afterStored(notifyAuthorJourneyChanged);
  });
}

/** Null when there is nothing to claim today. */
export function claimAuthorJourneyFortune(
  databasePath: string | null,
): ReturnType<typeof claimDailyFortune> | null {
  // One moment serves for both the date key and the check, so midnight can't fall between them.
  const now = new Date();
  const profile = readAuthorJourneyProfile(databasePath);
  const today = getLocalDateKey(now);
  const words = createWritingSession(databasePath).getDailyWordCount(today);
  // Without a path there is nowhere to record the claim, so it is refused even if the words would
  // suffice.
  if (!databasePath || !isFortuneClaimable(profile.claimedFortuneDate, words, now)) return null;
  const claimed = claimDailyFortune(profile, today);
  storeChanges(databasePath, profile, claimed.profile, true);
  return claimed;
}

/** Begins a new cycle of levels. Below the last level nothing changes. */
export function prestigeAuthorJourney(databasePath: string | null): AuthorJourneyProfile {
  const profile = readAuthorJourneyProfile(databasePath);
  // The unchanged profile is returned, so a caller can tell from `prestigeLevel` whether a cycle
  // began.
  if (!databasePath || !canPrestige(profile.totalXp, profile.prestigeLevel)) return profile;
  // The level is set after the spread and so wins over the one in the reset profile: 2 becomes 3.
  const next = { ...resetCycleXpCounters(profile), prestigeLevel: profile.prestigeLevel + 1 };
  storeChanges(databasePath, profile, next, true);
  return next;
}
