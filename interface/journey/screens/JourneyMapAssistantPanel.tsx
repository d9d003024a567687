/*
 * Describes the milestone selected on the journey map. The selection is shared through the map's
 * context, and the milestone is looked up by its id in the evaluated list. Without a selection, or
 * with an id that isn't in the list, nothing is rendered. The card then chooses its texts by the
 * same visual state that the map rules define.
 */
import type { ReactNode } from 'react';
import { useLocale } from '../../i18n';
import { classes, ProgressBar } from '../../ui';
import { useAuthorJourney, useJourneyMapOptional } from '../context';
import { formatMilestoneLabel } from '../labels';
import {
  getMapLockReasonLabel,
  getMapNodeVisualState,
  getMapRequirementHint,
  shouldShowMapProgress,
} from '../mapRules';
import { percentOf } from '../percent';
import type { EvaluatedMilestone } from '../rules';
import styles from './JourneyMapAssistantPanel.module.css';
import rarities from './rarity.module.css';

/** Details of the milestone that is selected on the journey map, for the sidebar. */
export function JourneyMapAssistantPanel() {
  const { t } = useLocale();
  const { milestones } = useAuthorJourney();
  // The optional hook allows for the map's context being absent; the selection is then undefined
  // and the panel stays empty.
  const selected = useJourneyMapOptional()?.selectedNodeId;
  // Passed on to the card as well, because the reason for a lock can concern another milestone
  // than the selected one.
  const milestoneById = new Map(milestones.map((milestone) => [milestone.definition.id, milestone]));
  const milestone = selected && milestoneById.get(selected);
  if (!milestone) return null;
  return (
    <SidebarSection title={t('authorJourney.map.nodeDetailTitle')}>
      <NodeDetailCard {...{ milestone, milestoneById }} />
    </SidebarSection>
  );
}

const SidebarSection = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className={styles.section}>
    <h3 className={classes('caps', styles.title)}>{title}</h3>
    {children}
  </section>
);

function NodeDetailCard({
  milestone,
  milestoneById,
}: {
  milestone: EvaluatedMilestone;
  milestoneById: ReadonlyMap<string, EvaluatedMilestone>;
}) {
  const { t, dateLocale } = useLocale();
  const { definition, progress, target } = milestone;
  const label = formatMilestoneLabel(t, definition, dateLocale);
  // Decides on the percentage and the last line of the card. The progress block depends on
  // `shouldShowMapProgress` instead, so it can appear without a percentage: 300 / 1,000 in
  // progress gets "· 30%", other states only the two numbers.
  const state = getMapNodeVisualState(milestone);
  // Can be empty, in which case its paragraph is omitted.
  const hint = getMapRequirementHint(milestone, t);
  // The last paragraph has one text per state: that it's unlocked, why it's locked, or the XP it
  // brings while it's available or in progress.
  return (
    <div className={styles.details}>
      <h4>{label}</h4>
      <span className={classes(styles.rarity, rarities[definition.rarity])}>
        {t(`authorJourney.rarity.${definition.rarity}`)}
      </span>
      {shouldShowMapProgress(milestone) && (
        <div className={styles.progress}>
          <p className="number">
            {t('authorJourney.progress')}
            <span>
              {progress.toLocaleString(dateLocale)} / {target.toLocaleString(dateLocale)}
              {state === 'inProgress' && ` · ${percentOf(progress, target)}%`}
            </span>
          </p>
          <ProgressBar label={label} value={progress} max={target} />
        </div>
      )}
      {hint && <p className="meta">{hint}</p>}
      <p className={state === 'unlocked' ? styles.unlocked : undefined}>
        {state === 'unlocked' && t('authorJourney.unlocked')}
        {state === 'locked' && getMapLockReasonLabel(milestone, t, dateLocale, milestoneById)}
        {(state === 'inProgress' || state === 'available') &&
          t('authorJourney.map.nodeDetailHint', { xp: definition.xp.toLocaleString(dateLocale) })}
      </p>
    </div>
  );
}
