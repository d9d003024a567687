/** Experience at which each level begins, counted within one prestige cycle. */
export const LEVEL_XP_THRESHOLDS = [
  0, 100, 250, 450, 700, 1000, 1400, 1900, 2500, 3200, 4000, 5000, 6200, 7600, 9200, 11_000, 13_000, 15_500,
  18_500, 22_000, 26_000,
] as const;

export const MAX_AUTHOR_LEVEL = 21;
/** Where the last level begins, which is also the length of a prestige cycle. */
export const MAX_LEVEL_XP = 26_000;

/** Titles under "authorJourney.ranks", each from its lowest level on. */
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
