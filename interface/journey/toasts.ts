/** Toasts for everything that the author has just achieved. */
import type { Translator } from '../i18n';
import type { ToastContextValue } from '../ui/toasts';
import { getCollectionDefinitionById } from './catalogue';
import { formatCollectionToastName, formatMilestoneLabel } from './labels';
import type { JourneySyncResult } from './sync';

/**
 * Everything the toasts need from the interface; `dateLocale` also sets how numbers are written.
 */
export interface Notifier {
  t: Translator;
  dateLocale: string;
  showToast: ToastContextValue['showToast'];
}

/** A milestone brings no XP if the cap on bonus XP is already reached, or if it was unlocked before. */
const getMilestoneUnlockToastKind = (xpAwarded: number): 'unlocked' | 'bonusCap' =>
  xpAwarded > 0 ? 'unlocked' : 'bonusCap';

const MILESTONE_TEXTS = {
  unlocked: 'authorJourney.unlockToast',
  bonusCap: 'authorJourney.unlockBonusCapToast',
};

/**
 * The parts of `key` identify the achievement and are joined to a key such as
 * `journey:personal-best:<kind>:1200`. Two different achievements must not share one.
 */
export function showAchievement({ showToast }: Notifier, message: string, ...key: (string | number)[]): void {
  showToast(message, 'success', { variant: 'achievement', dedupeKey: ['journey', ...key].join(':') });
}

/**
 * Shows one toast per achievement, in a fixed order: milestones, rank, personal bests, collections
 * and legacy books. Empty lists and a missing rank show nothing.
 */
export function showJourneyToasts(notifier: Notifier, { newlyUnlocked, extras }: JourneySyncResult): void {
  const { t, dateLocale } = notifier;
  const inFigures = (figure: number) => figure.toLocaleString(dateLocale);

  for (const milestone of newlyUnlocked) {
    // The XP actually awarded can differ from the milestone's own. `??` keeps an awarded 0, which
    // selects the text about the cap; only a missing entry falls back to `milestone.xp`.
    const xp = extras.milestoneXpAwarded[milestone.id] ?? milestone.xp;
    const text = MILESTONE_TEXTS[getMilestoneUnlockToastKind(xp)];
    const name = formatMilestoneLabel(t, milestone, dateLocale);
    showAchievement(notifier, t(text, { name, xp: inFigures(xp) }), 'milestone', milestone.id);
  }
  const title = extras.newRankTitleKey;
  if (title) {
    const rank = t(`authorJourney.ranks.${title}`);
    showAchievement(notifier, t('authorJourney.rankUpToast', { rank }), 'rank', title);
  }
  // The value is part of the key, so beating the same record again gets a toast of its own.
  for (const { kind, current, rewardXp } of extras.personalBestEvents) {
    const figures = { value: inFigures(current), xp: inFigures(rewardXp) };
    showAchievement(
      notifier,
      t(`authorJourney.personalBest.${kind}`, figures),
      'personal-best',
      kind,
      current,
    );
  }
  for (const id of extras.collectionRewardIds) {
    // An id that the catalogue doesn't know still gets a toast, with the bare id as its name and 0
    // XP.
    const definition = getCollectionDefinitionById(id);
    const collection = definition
      ? formatCollectionToastName(t(`authorJourney.collections.${definition.labelKey}`))
      : id;
    const xp = inFigures(definition?.rewardXp ?? 0);
    const message = t('authorJourney.collections.rewardToast', { collection, xp });
    showAchievement(notifier, message, 'collection', id);
  }
  // Renamed to `book` because `title` already holds the key of the new rank in this function.
  for (const { documentId, title: book } of extras.legacyAdded)
    showAchievement(notifier, t('authorJourney.legacy.addedToast', { title: book }), 'legacy', documentId);
}
