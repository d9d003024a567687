/** Tells the author what a synchronisation has brought. */
import type { Translator } from '../i18n';
import type { ToastContextValue } from '../ui/toasts';
import { getCollectionDefinitionById } from './catalogue';
import { formatCollectionToastName, formatMilestoneLabel } from './labels';
import type { JourneySyncResult } from './sync';

export interface Teller {
  t: Translator;
  dateLocale: string;
  showToast: ToastContextValue['showToast'];
}

/** A milestone can be reached when the cycle has no room left for its reward. */
const getMilestoneUnlockToastKind = (xpAwarded: number): 'unlocked' | 'bonusCap' =>
  xpAwarded > 0 ? 'unlocked' : 'bonusCap';

const MILESTONE_TEXTS = {
  unlocked: 'authorJourney.unlockToast',
  bonusCap: 'authorJourney.unlockBonusCapToast',
};

export function showAchievement({ showToast }: Teller, message: string, ...key: (string | number)[]): void {
  showToast(message, 'success', { variant: 'achievement', dedupeKey: ['journey', ...key].join(':') });
}

export function showJourneyToasts(teller: Teller, { newlyUnlocked, extras }: JourneySyncResult): void {
  const { t, dateLocale } = teller;
  const inFigures = (figure: number) => figure.toLocaleString(dateLocale);

  for (const milestone of newlyUnlocked) {
    const xp = extras.milestoneXpAwarded[milestone.id] ?? milestone.xp;
    const text = MILESTONE_TEXTS[getMilestoneUnlockToastKind(xp)];
    const name = formatMilestoneLabel(t, milestone, dateLocale);
    showAchievement(teller, t(text, { name, xp: inFigures(xp) }), 'milestone', milestone.id);
  }
  const title = extras.newRankTitleKey;
  if (title) {
    const rank = t(`authorJourney.ranks.${title}`);
    showAchievement(teller, t('authorJourney.rankUpToast', { rank }), 'rank', title);
  }
  for (const { kind, current, rewardXp } of extras.personalBestEvents) {
    const figures = { value: inFigures(current), xp: inFigures(rewardXp) };
    showAchievement(teller, t(`authorJourney.personalBest.${kind}`, figures), 'personal-best', kind, current);
  }
  for (const id of extras.collectionRewardIds) {
    const definition = getCollectionDefinitionById(id);
    const collection = definition
      ? formatCollectionToastName(t(`authorJourney.collections.${definition.labelKey}`))
      : id;
    const xp = inFigures(definition?.rewardXp ?? 0);
    const message = t('authorJourney.collections.rewardToast', { collection, xp });
    showAchievement(teller, message, 'collection', id);
  }
  for (const { documentId, title: book } of extras.legacyAdded)
    showAchievement(teller, t('authorJourney.legacy.addedToast', { title: book }), 'legacy', documentId);
}
