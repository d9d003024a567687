/** The names of milestones, missions and titles as the author reads them. */
import type { Translator } from '../i18n';
import { type LabelParams, MILESTONE_BY_ID, MILESTONE_CATALOG, type MilestoneDefinition } from './catalogue';
import type { AuthorJourneyProfile } from './profile';

interface Labelled {
  labelKey: string;
  labelParams?: LabelParams;
}

/** Formats numbers for the locale, and replaces the key of a rank by its title. */
function formatMilestoneLabelParams(
  labelParams: LabelParams | undefined,
  dateLocale: string,
  translateRank?: (titleKey: string) => string,
): Record<string, string> {
  return Object.fromEntries(
    Object.entries(labelParams ?? {}).map(([name, value]) => {
      if (typeof value === 'number') return [name, value.toLocaleString(dateLocale)];
      return [name, name === 'rank' && translateRank ? translateRank(value) : value];
    }),
  );
}

export const formatMilestoneLabel = (
  t: Translator,
  { labelKey, labelParams }: Labelled,
  dateLocale: string,
) =>
  t(
    `authorJourney.milestones.${labelKey}`,
    formatMilestoneLabelParams(labelParams, dateLocale, (rank) => t(`authorJourney.ranks.${rank}`)),
  );

/**
 * Earlier versions stored an author's title as a label key instead of a milestone's id. Several milestones can share a
 * label key: this returns the one that was unlocked last or, if none was, the one with the highest count.
 */
export function resolveMilestoneForDynamicTitle(
  milestoneId: string,
  profile?: AuthorJourneyProfile,
): MilestoneDefinition | undefined {
  const exact = MILESTONE_BY_ID.get(milestoneId);
  if (exact) return exact;
  const candidates = MILESTONE_CATALOG.filter(({ labelKey }) => labelKey === milestoneId);
  const reachedAt = ({ id }: MilestoneDefinition) => profile?.milestoneStats[id]?.lastUnlockedAt ?? '';
  const count = ({ labelParams }: MilestoneDefinition) => Number(labelParams?.count ?? 0);
  const reached = candidates.filter(reachedAt);
  return reached.length > 0 && candidates.length > 1
    ? reached.reduce((last, next) => (reachedAt(next) >= reachedAt(last) ? next : last))
    : candidates.toSorted((left, right) => count(right) - count(left))[0];
}

/** Null for an unknown milestone. */
export function formatMilestoneLabelById(
  t: Translator,
  milestoneId: string,
  dateLocale: string,
  profile?: AuthorJourneyProfile,
): string | null {
  const milestone = resolveMilestoneForDynamicTitle(milestoneId, profile);
  return milestone ? formatMilestoneLabel(t, milestone, dateLocale) : null;
}

/** Removes a leading "The", for toasts such as "Consistency collection complete". */
export const formatCollectionToastName = (name: string): string => name.replace(/^\s*the\s+/i, '').trim();
