/** Texts about what is still missing to unlock a theme. */
import type { Translator } from '../../i18n';
import { isLevelUnlockableTheme, isUnlockableTheme, type ThemeUnlockProgress } from './unlocks';

/**
 * Text keys by the key of a checklist item. An item that isn't listed here appears under its raw
 * key.
 */
const CHECKLIST: Record<string, string> = {
  book: 'themes.checklistBook',
  character: 'themes.checklistCharacter',
  location: 'themes.checklistLocation',
  event: 'themes.checklistEvent',
};

/** Text keys for the themes that are unlocked by a number, e.g. of words or chapters. */
const AMOUNTS: Record<string, { locked: string; how: string }> = {
  midnightWriter: { locked: 'themes.midnightWriterLocked', how: 'authorJourney.themes.midnightWriterHow' },
  ancientManuscript: { locked: 'themes.ancientManuscriptLocked', how: 'themes.ancientManuscriptHow' },
  coffeeLover: { locked: 'themes.coffeeLoverLocked', how: 'themes.coffeeLoverHow' },
  deepSpace: { locked: 'themes.deepSpaceLocked', how: 'themes.deepSpaceHow' },
  vintageTypewriter: { locked: 'themes.vintageTypewriterLocked', how: 'themes.vintageTypewriterHow' },
};

/**
 * Null both for other kinds of progress and for a complete checklist, so callers can fall back
 * with `??`. If only the character and the event are missing, their two names are joined with a
 * comma.
 */
function formatChecklistMissing(t: Translator, progress: ThemeUnlockProgress | null): string | null {
  if (progress?.kind !== 'checklist') return null;
  const missing = progress.items.filter((item) => !item.met);
  const items = missing.map(({ key }) => (CHECKLIST[key] ? t(CHECKLIST[key]) : key)).join(', ');
  return items ? t('themes.goldleafMissing', { items }) : null;
}

/**
 * With a goal of level 10 and a current level of 7, the text gets both numbers. Without level
 * progress it is the text of `descriptionKey`, which differs between the two callers.
 */
const getLevelLockedDescription = (
  t: Translator,
  progress: ThemeUnlockProgress | null,
  descriptionKey: string,
): string =>
  progress?.kind === 'level'
    ? t('themes.levelLockedProgress', { level: progress.goal, current: progress.current })
    : t(descriptionKey);

export function getThemeLockedDescription(
  t: Translator,
  mode: string,
  progress: ThemeUnlockProgress,
  dateLocale: string,
): string {
  // The order of cases matters: goldleaf and the level themes have no entry in `AMOUNTS` and would
  // end up with an empty text below.
  if (mode === 'goldleaf') return formatChecklistMissing(t, progress) ?? t('themes.goldleafLocked');
  if (isLevelUnlockableTheme(mode)) return getLevelLockedDescription(t, progress, `themes.${mode}Desc`);
  const amount = AMOUNTS[mode];
  if (!amount) return '';
  // Only a fraction has a remainder to name, written with the separators of `dateLocale`; other
  // kinds get the theme's general description.
  return progress.kind === 'fraction'
    ? t(amount.locked, { remaining: progress.remaining.toLocaleString(dateLocale) })
    : t(`themes.${mode}Desc`);
}

/**
 * Tells how to unlock the theme. Unlike the locked description it accepts null progress, and it
 * names no remaining amount.
 */
export function getThemeUnlockHint(
  t: Translator,
  mode: string,
  progress: ThemeUnlockProgress | null,
): string {
  if (mode === 'goldleaf') return formatChecklistMissing(t, progress) ?? t('themes.goldleafHow');
  if (isLevelUnlockableTheme(mode)) return getLevelLockedDescription(t, progress, 'themes.levelHow');
  return AMOUNTS[mode] ? t(AMOUNTS[mode].how) : '';
}

/**
 * Accepts a value of any type, so it checks for a string first. Null means that there is no toast
 * to show.
 */
export const getThemeUnlockToastKey = (mode: unknown): string | null =>
  typeof mode === 'string' && isUnlockableTheme(mode) ? `themes.${mode}UnlockedToast` : null;
