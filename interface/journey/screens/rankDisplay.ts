import {
  type AuthorRank,
  canPrestige,
  getRankStripProgress,
  MAX_LEVEL_XP,
  type RankStripProgress,
} from '../levels';
import { percentOf } from '../percent';

/** The figures of the rank card. Its ring compares the XP since the last prestige with the XP for the next level. */
interface JourneyRankDisplay extends RankStripProgress {
  targetXp: number;
  /** How much of `targetXp` is reached, as a whole number up to 100. */
  percent: number;
  prestigeReady: boolean;
}

export function getJourneyRankDisplay(
  totalXp: number,
  prestigeLevel: number,
  rank: AuthorRank,
): JourneyRankDisplay {
  const progress = getRankStripProgress(totalXp, prestigeLevel, rank);
  const targetXp = rank.xpForNextLevel ?? MAX_LEVEL_XP;
  return {
    ...progress,
    targetXp,
    percent: rank.xpForNextLevel === null ? 100 : percentOf(progress.cycleXp, targetXp),
    prestigeReady: canPrestige(totalXp, prestigeLevel),
  };
}
