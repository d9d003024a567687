import { percentOf } from './percent';

/** The XP of a prestige cycle at which each level begins. See `MAX_LEVEL_XP`. */
const LEVEL_XP_THRESHOLDS = [
  0, 100, 250, 450, 700, 1000, 1400, 1900, 2500, 3200, 4000, 5000, 6200, 7600, 9200, 11_000, 13_000, 15_500,
  18_500, 22_000, 26_000,
] as const;

export const MAX_AUTHOR_LEVEL = 21;
/** The XP at which the last level begins. The author can then start a new prestige cycle: levels start over. */
export const MAX_LEVEL_XP = 26_000;

/** The ranks: their lowest levels, and their text keys below "authorJourney.ranks". */
export const RANK_TITLE_KEYS = [
  [1, 'storyStarter'],
  [3, 'noviceWriter'],
  [5, 'storyCrafter'],
  [8, 'dedicatedAuthor'],
  [10, 'lorewick'],
  [13, 'accomplishedAuthor'],
  [16, 'masterStoryteller'],
  [20, 'legendaryAuthor'],
] as const;

export type RankTitleKey = (typeof RANK_TITLE_KEYS)[number][1];

export interface AuthorRank {
  level: number;
  titleKey: RankTitleKey;
  xpForLevel: number;
  /** Null at the last level. */
  xpForNextLevel: number | null;
}

export const getPrestigeCycleXp = (totalXp: number, prestigeLevel: number): number =>
  Math.max(0, totalXp - prestigeLevel * MAX_LEVEL_XP);

export function getLevelForXp(cycleXp: number): number {
  const next = LEVEL_XP_THRESHOLDS.findIndex((threshold, index) => index > 0 && cycleXp < threshold);
  return next < 0 ? MAX_AUTHOR_LEVEL : next;
}

export function getRankForLevel(level: number): AuthorRank {
  const title = RANK_TITLE_KEYS.findLast(([from]) => from <= level);
  return {
    level,
    titleKey: title?.[1] ?? 'storyStarter',
    xpForLevel: LEVEL_XP_THRESHOLDS[Math.min(level, MAX_AUTHOR_LEVEL) - 1] ?? 0,
    xpForNextLevel: LEVEL_XP_THRESHOLDS[level] ?? null,
  };
}

export const getAuthorRank = (totalXp: number, prestigeLevel: number): AuthorRank =>
  getRankForLevel(getLevelForXp(getPrestigeCycleXp(totalXp, prestigeLevel)));

export const canPrestige = (totalXp: number, prestigeLevel: number): boolean =>
  getAuthorRank(totalXp, prestigeLevel).level >= MAX_AUTHOR_LEVEL;

export interface RankStripProgress {
  cycleXp: number;
  xpIntoLevel: number;
  xpRemaining: number;
  progressPercent: number;
  /** Null at the last level, as is `nextLevelTitleKey`. */
  nextLevel: number | null;
  nextLevelTitleKey: RankTitleKey | null;
  nextLevelRankTitleChanges: boolean;
}

/** How far the author is towards the next level. */
export function getRankStripProgress(
  totalXp: number,
  prestigeLevel: number,
  { level, titleKey, xpForLevel, xpForNextLevel }: AuthorRank,
): RankStripProgress {
  const cycleXp = getPrestigeCycleXp(totalXp, prestigeLevel);
  const xpIntoLevel = cycleXp - xpForLevel;
  if (xpForNextLevel === null)
    return {
      ...{ cycleXp, xpIntoLevel, xpRemaining: 0, progressPercent: 100 },
      ...{ nextLevel: null, nextLevelTitleKey: null, nextLevelRankTitleChanges: false },
    };
  const nextLevelTitleKey = getRankForLevel(level + 1).titleKey;
  return {
    cycleXp,
    xpIntoLevel,
    xpRemaining: Math.max(xpForNextLevel - cycleXp, 0),
    progressPercent: percentOf(xpIntoLevel, xpForNextLevel - xpForLevel),
    nextLevel: level + 1,
    nextLevelTitleKey,
    nextLevelRankTitleChanges: nextLevelTitleKey !== titleKey,
  };
}

const WORDS_PER_ACTIVITY_XP = 100;
const XP_PER_WORD_CHUNK = 10;

/** Converts every 100 words into XP. The remaining words are returned, for the next call. */
export function addWordActivityXp(
  currentXp: number,
  wordXpRemainder: number,
  wordsAdded: number,
): { totalXp: number; wordXpRemainder: number; xpGained: number } {
  if (wordsAdded <= 0) return { totalXp: currentXp, wordXpRemainder, xpGained: 0 };
  const words = wordXpRemainder + wordsAdded;
  const chunks = Math.floor(words / WORDS_PER_ACTIVITY_XP);
  const xpGained = chunks * XP_PER_WORD_CHUNK;
  return {
    totalXp: currentXp + xpGained,
    wordXpRemainder: words - chunks * WORDS_PER_ACTIVITY_XP,
    xpGained,
  };
}
