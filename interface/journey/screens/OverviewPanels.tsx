/*
 * Two independent panels for the overview: the milestones that are under way, each with its XP
 * reward and a bar, and the share of milestones unlocked so far. Neither selects or counts
 * anything itself; lists and totals arrive ready from the parent and are just formatted here.
 */
import { Compass, Target } from 'lucide-react';
import { useLocale } from '../../i18n';
import { Button, ProgressBar } from '../../ui';
import { formatMilestoneLabel } from '../labels';
import type { EvaluatedMilestone } from '../rules';
import { JourneySection } from './JourneySection';
import styles from './OverviewPanels.module.css';

/**
 * Shows the milestones in the order given, without filtering or limiting them, so the caller has
 * to pass the ones that are in progress. An empty list leaves the heading with a suggestion for
 * what to do next.
 */
export function InProgressMilestones({ milestones }: { milestones: readonly EvaluatedMilestone[] }) {
  const { t, dateLocale } = useLocale();
  const number = (value: number) => value.toLocaleString(dateLocale);
  return (
    <JourneySection icon={Target} title={t('authorJourney.overview.inProgressTitle')}>
      {milestones.length === 0 && <p>{t('authorJourney.overview.fallbackAction')}</p>}
      {milestones.map(({ definition, progress, target }) => {
        // Serves as the visible name and as the accessible label of the bar, which has no text of
        // its own.
        const label = formatMilestoneLabel(t, definition, dateLocale);
        return (
          <div key={definition.id} className={styles.begun}>
            <p>
              <span>{label}</span>
              <small>{t('authorJourney.missions.rewardXp', { xp: number(definition.xp) })}</small>
            </p>
            <ProgressBar label={label} value={progress} max={target} />
            <small>
              {number(progress)} / {number(target)}
            </small>
          </div>
        );
      })}
    </JourneySection>
  );
}

/**
 * Two separate pairs of unlocked and total, one for all milestones and one for the map. They are
 * shown as they come, so both numbers of a pair must be counted over the same set.
 */
interface Coverage {
  unlockedMilestones: number;
  totalMilestones: number;
  mapUnlocked: number;
  mapTotal: number;
  onOpenMap?(): void;
}

/** How many milestones the author has unlocked: of all, and of those on the journey map. */
export function JourneyCoverage(coverage: Coverage) {
  const { t } = useLocale();
  // Uses the same translation for both pairs, so the two rows read alike.
  const share = (unlocked: number, total: number) =>
    t('authorJourney.collectionProgress', { unlocked, total });
  return (
    <JourneySection icon={Compass} title={t('authorJourney.overview.progressTitle')}>
      <dl className={styles.coverage}>
        <dt>{t('authorJourney.overview.allMilestones')}</dt>
        <dd>{share(coverage.unlockedMilestones, coverage.totalMilestones)}</dd>
        <dt>{t('authorJourney.overview.mapMilestones')}</dt>
        <dd>{share(coverage.mapUnlocked, coverage.mapTotal)}</dd>
      </dl>
      <Button size="small" icon={Compass} onClick={() => coverage.onOpenMap?.()} className={styles.open}>
        {t('authorJourney.overview.openMap')}
      </Button>
    </JourneySection>
  );
}
