/** What the journey map and the overview show of the milestones. */

import type { Translator } from '../i18n';
import { rememberedChoice } from '../session/remembered';
import {
  getPreviousChainMilestoneId,
  JOURNEY_MAP_REGIONS,
  type JourneyMapRegion,
  type LabelParams,
  MILESTONE_CATALOG,
  type MilestoneDefinition,
  type MilestoneRule,
} from './catalogue';
import { formatMilestoneLabel, formatMilestoneLabelById } from './labels';
import { getAuthorRank, getPrestigeCycleXp } from './levels';
import { percentOf } from './percent';
import type { AuthorJourneyProfile } from './profile';
import {
  type EvaluatedMilestone,
  getRuleProgress,
  getRuleTarget,
  isUnlocked,
  type MilestoneContext,
} from './rules';

/**
 * Turns evaluated milestones, a profile and a context into what can be drawn: filter matches, node
 * states, counts, lock reasons and progress bars. Apart from the two remembered filter choices,
 * results come from the arguments and the catalogue's tables. `getMapNodeVisualState` is the
 * shared decision behind both the status filter and the list of milestones in progress, so a
 * change there moves both. The bars take another route: `findNextMilestone` reads the catalogue
 * and the profile's unlocks, not evaluated milestones.
 */
export const MAP_PATH_FILTERS = [
  'all',
  'writing',
  'consistency',
  'project',
  'chapters',
  'finisher',
  'sessions',
  'achievements',
] as const;
export type MapPathFilter = (typeof MAP_PATH_FILTERS)[number];

export const MAP_STATUS_FILTERS = ['all', 'unlocked', 'inProgress', 'available', 'locked'] as const;
export type MapStatusFilter = (typeof MAP_STATUS_FILTERS)[number];
export type MapNodeVisualState = Exclude<MapStatusFilter, 'all'>;

export const rememberedPath = rememberedChoice('lorewick.journey-map.path-filter', MAP_PATH_FILTERS, 'all');
export const rememberedStatus = rememberedChoice(
  'lorewick.journey-map.status-filter',
  MAP_STATUS_FILTERS,
  'all',
);

const isAchievement = (rarity: string) => ['epic', 'legendary', 'secret'].includes(rarity);

/**
 * A path that isn't in `MAP_PATH_FILTERS` matches everything, so an unknown filter shows the whole
 * map instead of an empty one. 'achievements' is handled first because it selects by rarity,
 * whatever the category.
 */
function matchesPathFilter(category: string, rarity: string, path: string): boolean {
  if (path === 'achievements') return isAchievement(rarity);
  return path === 'all' || category === path || !MAP_PATH_FILTERS.some((known) => known === path);
}

/**
 * The order of the checks matters: an unlocked milestone stays 'unlocked' even if its chain or
 * prestige condition isn't met, and a locked one stays 'locked' whatever its progress. Otherwise
 * progress 0 gives 'available' and progress 1 gives 'inProgress'.
 */
export function getMapNodeVisualState(milestone: EvaluatedMilestone): MapNodeVisualState {
  if (milestone.unlocked) return 'unlocked';
  if (milestone.chainLocked || milestone.prestigeLocked) return 'locked';
  return milestone.progress > 0 ? 'inProgress' : 'available';
}

export const isMapNodeVisible = (
  milestone: EvaluatedMilestone | undefined,
  pathFilter: string,
  statusFilter: string,
): boolean =>
  !!milestone &&
  matchesPathFilter(milestone.definition.category, milestone.definition.rarity, pathFilter) &&
  (statusFilter === 'all' || getMapNodeVisualState(milestone) === statusFilter);

/**
 * Computed once when the module loads. As a set, it holds a milestone that stands in two regions
 * only once.
 */
const onMap = new Set(JOURNEY_MAP_REGIONS.flatMap(({ nodes }) => nodes.map((node) => node.milestoneId)));
export const isOnMap = (milestoneId: string): boolean => onMap.has(milestoneId);

/** How many of the map's milestones are unlocked, regardless of its filters. */
export function getMapProgress(milestones: readonly EvaluatedMilestone[]) {
  const placed = milestones.filter(({ definition }) => isOnMap(definition.id));
  const total = placed.length;
  const unlocked = placed.filter((milestone) => milestone.unlocked).length;
  return { unlocked, total, percent: percentOf(unlocked, total) };
}

export function getRegionMapProgress(
  { nodes }: Pick<JourneyMapRegion, 'nodes'>,
  milestones: readonly EvaluatedMilestone[],
) {
  // The total comes from the region's nodes, so a node without an evaluated milestone still counts
  // towards it.
  const ids = new Set(nodes.map(({ milestoneId }) => milestoneId));
  const unlocked = milestones.filter((milestone) => milestone.unlocked && ids.has(milestone.definition.id));
  return { unlocked: unlocked.length, total: nodes.length };
}

export const shouldShowMapProgress = ({ unlocked, target }: EvaluatedMilestone): boolean =>
  !unlocked && target > 0;

const NEEDS_ACTIVE_MINUTES = ['session-30-min', 'session-60-min', 'hidden-marathon', 'session-100-hours'];

export function getMapRequirementHint({ definition }: EvaluatedMilestone, t: Translator): string | null {
  if (NEEDS_ACTIVE_MINUTES.includes(definition.id)) return t('authorJourney.map.sessionMinutesHint');
  return definition.rule.type === 'project_words' ? t('authorJourney.inOneProject') : null;
}

export function getMapLockReasonLabel(
  { definition, prestigeLocked, chainLocked }: EvaluatedMilestone,
  t: Translator,
  dateLocale: string,
  milestoneById?: ReadonlyMap<string, EvaluatedMilestone>,
): string {
  // Prestige goes first: a milestone locked by both conditions names only the prestige level, with
  // 1 if the definition gives none.
  if (prestigeLocked)
    return t('authorJourney.map.prestigeLocked', { level: definition.requiresPrestige ?? 1 });
  const previous = chainLocked ? getPreviousChainMilestoneId(definition.id) : null;
  if (previous === null) return t('authorJourney.map.chainLocked');
  // `milestoneById` is optional. Without it, or without an entry there, the label is looked up by
  // id, and if that gives nothing either, the bare id is shown.
  const known = milestoneById?.get(previous)?.definition;
  const milestone = known
    ? formatMilestoneLabel(t, known, dateLocale)
    : formatMilestoneLabelById(t, previous, dateLocale);
  return t('authorJourney.map.lockedUntil', { milestone: milestone ?? previous });
}

const BAR_RULES = new Set([
  ...['lifetime_words', 'project_words', 'current_streak', 'longest_streak', 'words_today', 'minutes_today'],
  ...['max_day_words', 'total_sessions', 'total_writing_minutes', 'chapters_with_words'],
  ...['chapters_completed', 'project_count', 'manuscript_count'],
]);

/**
 * Rule types outside `BAR_RULES` read as 0, so such a milestone can still be found as the next
 * one, but without any progress.
 */
const getProgressValue = (rule: MilestoneRule, context: MilestoneContext): number =>
  BAR_RULES.has(rule.type) ? getRuleProgress(rule, context).progress : 0;

interface NextMilestoneProgress {
  id: string;
  labelKey: string;
  labelParams?: LabelParams;
  current: number;
  target: number;
}

/** Of the milestones that match `predicate` and are neither unlocked nor secret, the one with the lowest target. */
export function findNextMilestone(
  profile: AuthorJourneyProfile,
  context: MilestoneContext,
  predicate: (definition: MilestoneDefinition) => boolean,
): NextMilestoneProgress | null {
  // A rule without a target sorts behind those with one. Milestones with equal targets keep their
  // catalogue order, because the sort is stable.
  const targetOf = ({ rule }: MilestoneDefinition) => getRuleTarget(rule) ?? Number.MAX_SAFE_INTEGER;
  const [next] = MILESTONE_CATALOG.filter(
    (definition) => !definition.hidden && predicate(definition) && !isUnlocked(profile, definition.id),
  ).sort((left, right) => targetOf(left) - targetOf(right));
  const target = next && getRuleTarget(next.rule);
  // The loose comparison catches null and undefined but lets a target of 0 through.
  if (!next || target == null) return null;
  // Capped at the target: 9 lifetime words against a target of 1 give 1.
  const current = Math.min(getProgressValue(next.rule, context), target);
  return { id: next.id, labelKey: next.labelKey, labelParams: next.labelParams, current, target };
}

export interface JourneyProgressBar extends NextMilestoneProgress {
  id: 'daily-goal' | 'lifetime-words' | 'streak' | 'chapters' | 'rank';
}

/** At most four bars: if all five apply, the one for the rank is left out. */
export function getJourneyProgressBars(
  context: MilestoneContext,
  profile: AuthorJourneyProfile,
  options: { dailyGoalWords?: number | null; wordsToday?: number } = {},
): JourneyProgressBar[] {
  const { dailyGoalWords: goal, wordsToday = context.wordsToday } = options;
  const bars: JourneyProgressBar[] = [];
  // A goal of null, 0 or less gives no bar. With a goal of 500 and 900 words today, the bar stops
  // at 500.
  if (goal && goal > 0)
    bars.push({ id: 'daily-goal', labelKey: 'dailyGoal', current: Math.min(goal, wordsToday), target: goal });

  const next = (id: JourneyProgressBar['id'], ...ruleTypes: string[]) => {
    const milestone = findNextMilestone(profile, context, ({ rule }) => ruleTypes.includes(rule.type));
    // `id` has to follow the spread, or the milestone's own id would replace the bar's.
    if (milestone) bars.push({ ...milestone, id });
  };
  next('lifetime-words', 'lifetime_words');
  // Both streak rules compete for one bar, and the lowest target among them wins.
  next('streak', 'longest_streak', 'current_streak');
  next('chapters', 'chapters_with_words');

  const { totalXp, prestigeLevel } = profile;
  const { titleKey, xpForLevel, xpForNextLevel } = getAuthorRank(totalXp, prestigeLevel);
  // Both figures are measured from the start of the rank: if it ran from 100 to 300 XP, 150 XP in
  // this cycle would read 50 of 200. Without a next level there is no bar.
  if (xpForNextLevel !== null)
    bars.push({
      id: 'rank',
      labelKey: 'rankProgress',
      labelParams: { rank: titleKey },
      current: getPrestigeCycleXp(totalXp, prestigeLevel) - xpForLevel,
      target: xpForNextLevel - xpForLevel,
    });
  // Cuts from the end, so the rank's bar must stay the last one pushed.
  return bars.slice(0, 4);
}

/** Up to `limit` milestones in progress, those with the largest share done first. Secret ones are left out. */
export function getInProgressJourneyMilestones(
  milestones: readonly EvaluatedMilestone[],
  limit = 3,
): EvaluatedMilestone[] {
  // The check for 0 avoids dividing by it, since a NaN would upset the sort.
  const share = ({ progress, target }: EvaluatedMilestone) => (target > 0 ? progress / target : 0);
  return milestones
    .filter(
      (milestone) =>
        getMapNodeVisualState(milestone) === 'inProgress' &&
        !milestone.definition.hidden &&
        milestone.progress < milestone.target,
    )
    .sort((left, right) => share(right) - share(left))
    .slice(0, Math.max(0, limit));
}
