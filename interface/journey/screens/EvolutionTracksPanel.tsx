/*
 * Shows each evolution track with a name, a bar and a row of stages. The tracks come from the
 * catalogue and the state from the unlocks in the profile, so nothing is measured here and partial
 * progress towards a stage isn't visible. The bar counts the unlocked milestones of a track, while
 * the row shows which ones they are.
 */
import { Check, Sprout } from 'lucide-react';
import { useLocale } from '../../i18n';
import { ProgressBar, tooltip } from '../../ui';
import { EVOLUTION_TRACKS } from '../catalogue';
import { formatMilestoneLabelById } from '../labels';
import type { AuthorJourneyProfile } from '../profile';
import { isUnlocked } from '../rules';
import styles from './EvolutionTracksPanel.module.css';
import { JourneySection } from './JourneySection';

/** Evolution tracks: milestones of one kind as stages, with the number reached. */
export function EvolutionTracksPanel({
  profile,
  className,
}: {
  profile: AuthorJourneyProfile;
  className?: string;
}) {
  const { t, dateLocale } = useLocale();
  return (
    <JourneySection icon={Sprout} title={t('authorJourney.evolution.title')} className={className}>
      <div className={styles.tracks}>
        {EVOLUTION_TRACKS.map(({ id, labelKey, milestoneIds }) => {
          // Counts unlocks wherever they are in the track. If the first and third of four
          // milestones are unlocked, the text and the bar say 2 of 4, and the row has a gap at the
          // second.
          const stage = milestoneIds.filter((milestoneId) => isUnlocked(profile, milestoneId)).length;
          const total = milestoneIds.length;
          const name = t(`authorJourney.evolution.${labelKey}`);
          // The row of stages is hidden from screen readers, because its ticks and dots carry no
          // text; the line above it and the labelled bar give them the count.
          return (
            <div key={id} className={styles.track}>
              <p>
                <b>{name}</b>
                <span className="meta number">{t('authorJourney.evolution.stage', { stage, total })}</span>
              </p>
              <ProgressBar label={name} value={stage} max={total} isGoal />
              <ul aria-hidden="true">
                {milestoneIds.map((milestoneId) => (
                  <li
                    key={milestoneId}
                    data-reached={isUnlocked(profile, milestoneId)}
                    {...tooltip(formatMilestoneLabelById(t, milestoneId, dateLocale) ?? undefined)}
                  >
                    {isUnlocked(profile, milestoneId) ? <Check /> : '·'}
                  </li>
                ))}
              </ul>
            </div>
          );
        })}
      </div>
    </JourneySection>
  );
}
