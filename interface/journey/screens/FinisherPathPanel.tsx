/*
 * Lists the milestones of the finisher chain as numbered steps, each of them unlocked, locked or
 * open with a progress bar. The chain in the catalogue sets the order, and the evaluated
 * milestones supply the state of each step.
 */
import { Award, Check } from 'lucide-react';
import { useLocale } from '../../i18n';
import { ProgressBar } from '../../ui';
import { MILESTONE_CHAINS } from '../catalogue';
import { formatMilestoneLabel } from '../labels';
import type { EvaluatedMilestone } from '../rules';
import styles from './FinisherPathPanel.module.css';
import { JourneySection } from './JourneySection';

/**
 * Has to equal the id of a chain in `MILESTONE_CHAINS`. Without a match the list stays empty,
 * though the count in the header remains.
 */
export const FINISHER_CHAIN_ID = 'finisher-path';

/** The steps from the first scene to a finished book. */
export function FinisherPathPanel({
  milestones,
  className,
}: {
  milestones: readonly EvaluatedMilestone[];
  className?: string;
}) {
  const { t, dateLocale } = useLocale();
  // Selected by category, not by chain: the header counts all milestones of the category,
  // including any that aren't a link of the chain.
  const steps = milestones.filter(({ definition }) => definition.category === 'finisher');
  const chain = MILESTONE_CHAINS.find(({ id }) => id === FINISHER_CHAIN_ID)?.milestoneIds ?? [];
  return (
    <JourneySection
      icon={Award}
      title={t('authorJourney.finisher.title')}
      line={t('authorJourney.finisher.subtitle')}
      detail={t('authorJourney.collectionProgress', {
        unlocked: steps.filter(({ unlocked }) => unlocked).length,
        total: steps.length,
      })}
      className={className}
    >
      <ol className={styles.steps}>
        {chain.map((milestoneId, index) => {
          const step = steps.find(({ definition }) => definition.id === milestoneId);
          // A link without an evaluated milestone in this category is left out. The numbers come
          // from the position in the chain, so without the second link the list would read 1, 3.
          if (!step) return null;
          const { definition, unlocked, chainLocked, progress, target } = step;
          const label = formatMilestoneLabel(t, definition, dateLocale);
          // Unlocked is tested first, so a step that was reached keeps its tick even if the chain
          // flag is set. A missing prestige level isn't considered here: such a step appears as
          // open.
          const state = unlocked ? 'unlocked' : chainLocked ? 'locked' : 'open';
          return (
            <li key={milestoneId} data-state={state}>
              <span className="number">{index + 1}</span>
              <p>{label}</p>
              {state === 'unlocked' && <Check aria-label={t('authorJourney.unlocked')} />}
              {state === 'locked' && <small>{t('authorJourney.finisher.locked')}</small>}
              {state === 'open' && <ProgressBar label={label} value={progress} max={target} />}
            </li>
          );
        })}
      </ol>
    </JourneySection>
  );
}
