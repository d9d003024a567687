/** Seasons: experience (XP) is also counted for each quarter of the year. */
import type { Translator } from '../i18n';

/** For example "2026-Q1". */
const getCurrentSeasonId = (date = new Date()): string =>
  `${String(date.getFullYear()).padStart(4, '0')}-Q${Math.floor(date.getMonth() / 3) + 1}`;

/** Adds XP to the current season, whose count starts at 0 in each new quarter. */
export function syncSeason(
  profileSeasonId: string,
  profileSeasonXp: number,
  xpGained: number,
  date = new Date(),
): { seasonId: string; seasonXp: number } {
  const seasonId = getCurrentSeasonId(date);
  const before = profileSeasonId === seasonId ? profileSeasonXp : 0;
  return { seasonId, seasonXp: before + Math.max(0, xpGained) };
}

export function formatSeasonLabel(seasonId: string, t: Translator): string {
  const [, year, quarter] = /^(\d{4})-Q([1-4])$/.exec(seasonId.trim()) ?? [];
  if (year) return t('authorJourney.season.quarterLabel', { year, quarter });
  return seasonId || t('authorJourney.season.current');
}

const BADGES = [
  { from: 8000, key: 'seasonGoldQuill' },
  { from: 4000, key: 'seasonSilverQuill' },
  { from: 1500, key: 'seasonBronzeQuill' },
  { from: Number.NEGATIVE_INFINITY, key: 'seasonStarter' },
] as const;

/** The badge's text key below "authorJourney.season". */
export const getSeasonBadgeKey = (seasonXp: number): (typeof BADGES)[number]['key'] =>
  (BADGES.find(({ from }) => seasonXp >= from) ?? BADGES[3]).key;
