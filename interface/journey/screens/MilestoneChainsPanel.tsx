/*
 * Lists the milestone chains of the catalogue as rows of steps joined by arrows. The catalogue
 * supplies the chains and their order, the evaluated milestones supply names and states, and the
 * two are matched by id.
 */
import { Check, Link2 } from 'lucide-react';
import { Fragment } from 'react';
import { useLocale } from '../../i18n';
import { MILESTONE_CHAINS } from '../catalogue';
import { formatMilestoneLabel } from '../labels';
import type { EvaluatedMilestone } from '../rules';
import { FINISHER_CHAIN_ID } from './FinisherPathPanel';
import { JourneySection } from './JourneySection';
import styles from './MilestoneChainsPanel.module.css';

/** All chains of milestones except the one that `FinisherPathPanel` shows. */
export function MilestoneChainsPanel({
  milestones,
  className,
}: {
  milestones: readonly EvaluatedMilestone[];
  className?: string;
}) {
  const { t, dateLocale } = useLocale();
  // Spares a search through the milestones for every step of every chain.
  const byId = new Map(milestones.map((milestone) => [milestone.definition.id, milestone]));
  return (
    <JourneySection icon={Link2} title={t('authorJourney.chains.title')} className={className}>
      {MILESTONE_CHAINS.filter(({ id }) => id !== FINISHER_CHAIN_ID).map(({ id, labelKey, milestoneIds }) => (
        <div key={id}>
          <p className="caps">{t(`authorJourney.chains.${labelKey}`)}</p>
          <ol className={styles.chain}>
            {milestoneIds.map((milestoneId, index) => {
              // Can be undefined if the catalogue names an id that was not evaluated. The step
              // then stays in the row as its number, for example #3 for the third one, just as a
              // hidden milestone does.
              const milestone = byId.get(milestoneId);
              const isLocked = milestone?.chainLocked && !milestone.unlocked;
              // Being unlocked is checked before the lock, so a milestone that was reached keeps
              // that state even if its chain counts as locked.
              const state = milestone?.unlocked ? 'unlocked' : isLocked ? 'locked' : 'available';
              return (
                <Fragment key={milestoneId}>
                  {index > 0 && <li aria-hidden="true">→</li>}
                  <li data-state={state}>
                    {milestone?.unlocked && <Check aria-label={t('authorJourney.unlocked')} />}
                    {milestone && !milestone.definition.hidden
                      ? formatMilestoneLabel(t, milestone.definition, dateLocale)
                      : `#${index + 1}`}
                  </li>
                </Fragment>
              );
            })}
          </ol>
        </div>
      ))}
    </JourneySection>
  );
}
