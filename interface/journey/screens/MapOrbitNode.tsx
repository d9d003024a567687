/*
 * Draws one milestone of the map as a toggle button with an icon, a name and a line about its
 * state. The state from getMapNodeVisualState decides nearly everything else: the small icon,
 * whether a lock reason is looked up, whether the progress ring appears and which text is shown.
 * Selection belongs to the parent, which passes it in and is told about clicks.
 */
import {
  Award,
  BookOpen,
  CircleCheck,
  Clock,
  Flame,
  Lock,
  type LucideIcon,
  Map as MapIcon,
  PenLine,
  Sparkles,
  Star,
  Target,
} from 'lucide-react';
import { useLocale } from '../../i18n';
import { classes, tooltip } from '../../ui';
import { formatMilestoneLabel } from '../labels';
import { getMapLockReasonLabel, getMapNodeVisualState, type MapNodeVisualState } from '../mapRules';
import { percentOf } from '../percent';
import type { EvaluatedMilestone } from '../rules';
import styles from './MapOrbitNode.module.css';
import rarities from './rarity.module.css';

/**
 * Keyed by plain strings, so the compiler does not notice a missing category; such a milestone
 * gets the Sparkles icon instead.
 */
const CATEGORY_ICONS: Record<string, LucideIcon> = {
  writing: PenLine,
  consistency: Flame,
  sessions: Clock,
  chapters: BookOpen,
  project: MapIcon,
  finisher: Award,
};
/**
 * Keyed by the state type, so a new state without an icon does not compile.
 */
const STATE_ICONS: Record<MapNodeVisualState, LucideIcon> = {
  unlocked: CircleCheck,
  locked: Lock,
  inProgress: Target,
  available: Sparkles,
};

/**
 * In units of the 64 by 64 view box: around the centre at 32, a radius of 28 leaves 4 units for
 * the stroke.
 */
const RADIUS = 28;
/**
 * About 175.9. The dash is as long as the whole circle and is shifted back by the part still
 * missing: at 25 percent the offset is about 131.9, which leaves a quarter visible.
 */
const CIRCUMFERENCE = 2 * Math.PI * RADIUS;

export function MapOrbitNode({
  milestone,
  milestoneById,
  selected,
  onSelect,
}: {
  milestone: EvaluatedMilestone;
  milestoneById: ReadonlyMap<string, EvaluatedMilestone>;
  selected: boolean;
  onSelect(): void;
}) {
  const { t, dateLocale } = useLocale();
  const { definition, progress, target } = milestone;
  const state = getMapNodeVisualState(milestone);
  const label = formatMilestoneLabel(t, definition, dateLocale);
  const lockReason =
    state === 'locked' ? getMapLockReasonLabel(milestone, t, dateLocale, milestoneById) : null;
  const Icon = CATEGORY_ICONS[definition.category] ?? Sparkles;
  const StateIcon = STATE_ICONS[state];

  // The order of the checks matters. A locked milestone without a reason falls through to the
  // progress line, and an available one without a positive target shows its XP, because a fraction
  // such as 0 / 0 would say nothing.
  function describeState(): string {
    if (state === 'unlocked') return t('authorJourney.unlocked');
    if (lockReason) return lockReason;
    if (state === 'available' && target <= 0)
      return t('authorJourney.map.nodeDetailHint', { xp: definition.xp.toLocaleString(dateLocale) });
    return t('authorJourney.map.progressLine', {
      current: progress.toLocaleString(dateLocale),
      target: target.toLocaleString(dateLocale),
    });
  }

  return (
    <button
      type="button"
      aria-pressed={selected}
      data-state={state}
      onClick={onSelect}
      className={classes(styles.node, rarities[definition.rarity])}
      {...tooltip(lockReason ? `${label} — ${lockReason}` : label)}
    >
      <span className={styles.orbit} data-rare={definition.rarity !== 'common'}>
        {state === 'inProgress' && (
          <svg viewBox="0 0 64 64" aria-hidden="true" className={styles.progress}>
            <circle cx="32" cy="32" r={RADIUS} />
            <circle
              cx="32"
              cy="32"
              r={RADIUS}
              strokeDasharray={CIRCUMFERENCE}
              strokeDashoffset={CIRCUMFERENCE * (1 - percentOf(progress, target) / 100)}
            />
          </svg>
        )}
        <Icon />
      </span>
      <span className={styles.label}>
        <b>{label}</b>
        <small>
          <StateIcon />
          {describeState()}
          {['legendary', 'epic', 'secret'].includes(definition.rarity) && <Star className={styles.star} />}
        </small>
      </span>
    </button>
  );
}
