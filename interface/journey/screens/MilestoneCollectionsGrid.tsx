/*
 * Shows the milestones as cards, grouped into one section per category. The grid picks what is
 * shown with isShown, counts within that selection and hands each milestone to MilestoneCard,
 * together with its statistics if a profile is given. The card then decides by the state of the
 * milestone whether it shows a date, a progress bar or merely a placeholder name.
 */
import { Award, BookOpen, Check, Clock, Flame, Lock, type LucideIcon, PenLine, Rocket } from 'lucide-react';
import { useLocale } from '../../i18n';
import { Card, classes, ProgressBar } from '../../ui';
import type { MilestoneCategory } from '../catalogue';
import { formatMilestoneLabel } from '../labels';
import type { AuthorJourneyProfile, MilestoneStat } from '../profile';
import type { EvaluatedMilestone } from '../rules';
import { JourneySection } from './JourneySection';
import styles from './MilestoneCollectionsGrid.module.css';
import rarities from './rarity.module.css';

/** The kinds of milestones in the order in which they are shown. */
const CATEGORY_ORDER = ['writing', 'consistency', 'sessions', 'chapters', 'project', 'finisher'] as const;

/**
 * Keyed by the category type, so a new category needs an icon here before the code compiles.
 * CATEGORY_ORDER is not checked in that way: a category missing there would simply not be shown.
 */
const CATEGORY_ICONS: Record<MilestoneCategory, LucideIcon> = {
  writing: PenLine,
  consistency: Flame,
  sessions: Clock,
  chapters: BookOpen,
  project: Rocket,
  finisher: Award,
};

/** Hides milestones that need an earlier one, secret ones that need a prestige, and those of `FinisherPathPanel`. */
const isShown = ({ definition, unlocked, chainLocked, prestigeLocked }: EvaluatedMilestone): boolean =>
  definition.category !== 'finisher' && !(prestigeLocked && definition.hidden) && !(chainLocked && !unlocked);

export function MilestoneCollectionsGrid({
  milestones,
  profile,
}: {
  milestones: readonly EvaluatedMilestone[];
  /**
   * Needed just for the number of times a milestone was unlocked; without it that line is left
   * out.
   */
  profile?: AuthorJourneyProfile;
}) {
  const { t } = useLocale();
  return CATEGORY_ORDER.map((category) => {
    // The count in the heading is based on this selection as well. Of five milestones with two
    // still waiting for an earlier one, three are shown and the total is 3, so the total grows as
    // the author moves along a chain.
    const items = milestones.filter((one) => one.definition.category === category && isShown(one));
    // A category with nothing to show gets no heading either.
    if (items.length === 0) return null;
    const unlocked = items.filter((milestone) => milestone.unlocked).length;
    return (
      <JourneySection
        key={category}
        icon={CATEGORY_ICONS[category]}
        title={t(`authorJourney.categories.${category}`)}
        detail={t('authorJourney.collectionProgress', { unlocked, total: items.length })}
      >
        <div className={styles.cards}>
          {items.map((milestone) => (
            <MilestoneCard
              key={milestone.definition.id}
              milestone={milestone}
              stat={profile?.milestoneStats[milestone.definition.id]}
            />
          ))}
        </div>
      </JourneySection>
    );
  });
}

/**
 * Shows at most one kind of detail. An unlocked milestone has its date, if that is known, and
 * below it the number of unlocks once there was more than one; a locked one has its progress,
 * unless it is secret or waits for an earlier milestone.
 */
function MilestoneCard({ milestone, stat }: { milestone: EvaluatedMilestone; stat?: MilestoneStat }) {
  const { t, dateLocale } = useLocale();
  const { definition, unlocked, unlockedAt, progress, target, chainLocked } = milestone;
  // A hidden milestone stays secret until it is unlocked. Its name is replaced and its progress
  // withheld, since the target could give it away, but its rarity remains visible.
  const isSecret = definition.hidden && !unlocked;
  const label = isSecret
    ? t('authorJourney.hiddenMilestone')
    : formatMilestoneLabel(t, definition, dateLocale);
  // Capitalised because JSX would otherwise look for an HTML element of that name.
  const Medal = unlocked ? Award : Lock;
  return (
    <Card className={classes(styles.card, unlocked && styles.unlocked, rarities[definition.rarity])}>
      <span className={styles.medal}>
        <Medal />
      </span>
      <div>
        <h4>{label}</h4>
        <p className={styles.line}>
          <span className={styles.rarity}>{t(`authorJourney.rarity.${definition.rarity}`)}</span>
          {/* Distinguishes the milestone from the one for words in total, which has the same name. */}
          {definition.rule.type === 'project_words' && <span>{t('authorJourney.inOneProject')}</span>}
          {unlocked && (
            <span className={styles.done}>
              <Check />
              {t('authorJourney.unlocked')}
            </span>
          )}
        </p>
        {!unlocked && !isSecret && chainLocked && (
          <p className="meta">{t('authorJourney.finisher.locked')}</p>
        )}
        {!unlocked && !isSecret && !chainLocked && (
          <>
            <p className={classes('meta', 'number', styles.progress)}>
              {t('authorJourney.progress')}
              <span>
                {progress.toLocaleString(dateLocale)} / {target.toLocaleString(dateLocale)}
              </span>
            </p>
            <ProgressBar label={label} value={progress} max={target} />
          </>
        )}
        {unlocked && unlockedAt && (
          <p className="meta">
            {t('authorJourney.unlockedOn', {
              date: new Date(unlockedAt).toLocaleDateString(dateLocale, {
                month: 'short',
                day: 'numeric',
                year: 'numeric',
              }),
            })}
          </p>
        )}
        {unlocked && unlockedAt && stat && stat.unlockCount > 1 && (
          <p className="meta">{t('authorJourney.stats.unlockCount', { count: stat.unlockCount })}</p>
        )}
      </div>
    </Card>
  );
}
