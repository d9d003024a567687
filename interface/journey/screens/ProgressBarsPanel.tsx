/*
 * Shows the author's next goals as a grid of cards, one per bar. ProgressBarsPanel works out title
 * and percentage for a bar and then chooses the card: the bar with the id "rank" gets a round
 * gauge, the others a card with a flat track. For those, resolveStatVariant finds the variant,
 * which in turn decides the icon and the additions for chapters.
 */
import { Crown, FileText, Flame, type LucideIcon, PenLine, Sparkles, Target } from 'lucide-react';
import { useId } from 'react';
import { useLocale } from '../../i18n';
import { Card, classes } from '../../ui';
import { formatMilestoneLabel } from '../labels';
import type { JourneyProgressBar } from '../mapRules';
import { percentOf } from '../percent';
import styles from './ProgressBarsPanel.module.css';

type StatCardVariant = 'rank' | 'chapters' | 'daily' | 'streak' | 'words' | 'default';

/**
 * Has an entry for each variant, including the default, so the lookup by variant cannot come back
 * empty.
 */
const ICONS: Record<StatCardVariant, LucideIcon> = {
  rank: Crown,
  chapters: FileText,
  daily: Target,
  streak: Flame,
  words: PenLine,
  default: Sparkles,
};
const statIcon = (variant: StatCardVariant): LucideIcon => ICONS[variant];

/** The icon and style of a bar, by its id or label key. The first match counts. */
const VARIANTS: readonly [StatCardVariant, ids: readonly string[]][] = [
  ['rank', ['rank']],
  ['chapters', ['chapters', 'chapterCount', 'firstChapter']],
  ['daily', ['daily-goal']],
  ['streak', ['streak', 'streakCurrent', 'streakLongest']],
  ['words', ['lifetime-words', 'wordMilestone']],
];
/**
 * The id and the label key are both compared, so a bar with an unfamiliar id still gets the pen
 * icon if its label key is "wordMilestone". Anything unmatched ends up as "default".
 */
const resolveStatVariant = ({ id, labelKey }: Pick<JourneyProgressBar, 'id' | 'labelKey'>) =>
  VARIANTS.find(([, names]) => names.includes(id) || names.includes(labelKey))?.[0] ?? 'default';

/** Progress bars for the author's next goals. */
export function ProgressBarsPanel({
  bars,
  className,
}: {
  bars: readonly JourneyProgressBar[];
  className?: string;
}) {
  const { t, dateLocale } = useLocale();
  // Has to stay below the hook, because React needs the same hooks in the same order on every
  // render, with or without bars.
  if (bars.length === 0) return null;
  // The daily goal and the rank have titles of their own. For the others the bar itself is passed
  // to the milestone formatter in place of a definition.
  const titleOf = (bar: JourneyProgressBar) => {
    if (bar.id === 'daily-goal') return t('authorJourney.progressBars.dailyGoal');
    if (bar.id === 'rank') return t('authorJourney.progressBars.rankProgress');
    return formatMilestoneLabel(t, bar, dateLocale);
  };
  return (
    <div className={classes(styles.bars, className)}>
      {bars.map((bar) => {
        const { id, current, target } = bar;
        // Both kinds of card take these same figures, so the percentage is computed in one place.
        const figures = { title: titleOf(bar), percent: percentOf(current, target), current, target };
        return id === 'rank' ? (
          <RankStatCard key={id} {...figures} />
        ) : (
          <JourneyStatCard key={id} {...figures} variant={resolveStatVariant(bar)} />
        );
      })}
    </div>
  );
}

interface Figures {
  title: string;
  percent: number;
  current: number;
  target: number;
}

/**
 * The fraction is marked as an image with a label, so that it is read as one unit instead of in
 * pieces. The track is hidden from assistive technology, as the percentage already stands above it
 * as text.
 */
function JourneyStatCard({
  title,
  percent,
  current,
  target,
  variant,
}: Figures & { variant: StatCardVariant }) {
  const { t, dateLocale } = useLocale();
  const Icon = statIcon(variant);
  return (
    <Card className={classes(styles.stat, variant === 'chapters' && styles.chapters)}>
      <p className={styles.fraction}>
        <Icon />
        <span role="img" aria-label={`${current} / ${target}`}>
          <b>{current.toLocaleString(dateLocale)}</b> / {target.toLocaleString(dateLocale)}
        </span>
      </p>
      <h4>{title}</h4>
      <p className={classes('meta', styles.share)}>
        <span>{percent}%</span>
        {variant === 'chapters' && <span>{t('authorJourney.categories.chapters')}</span>}
      </p>
      <div aria-hidden="true" className={styles.track}>
        <i style={{ width: `${percent}%` }} />
      </div>
    </Card>
  );
}

/**
 * In units of the 92 by 92 view box: around the centre at 46, a radius of 38 leaves 8 units for
 * the stroke.
 */
const RADIUS = 38;
/**
 * About 238.8. The offset hides the missing part of the circle: about 59.7 at 75 percent, and 0
 * for a full ring at 100.
 */
const CIRCUMFERENCE = 2 * Math.PI * RADIUS;

/** The progress within the current level. */
function RankStatCard({ title, percent, current, target }: Figures) {
  const { dateLocale } = useLocale();
  // Ids in an SVG apply to the whole page, so a fixed name could make the ring pick up a gradient
  // from another element.
  const gradient = useId();
  return (
    <Card className={styles.rank}>
      <div className={styles.gauge}>
        <svg viewBox="0 0 92 92" aria-hidden="true">
          <defs>
            <linearGradient id={gradient}>
              <stop offset="0" stopColor="var(--accent)" />
              <stop offset="1" stopColor="var(--goal)" />
            </linearGradient>
          </defs>
          <circle cx="46" cy="46" r={RADIUS} />
          <circle
            cx="46"
            cy="46"
            r={RADIUS}
            stroke={`url(#${gradient})`}
            strokeDasharray={CIRCUMFERENCE}
            strokeDashoffset={CIRCUMFERENCE * (1 - percent / 100)}
          />
        </svg>
        <b>{percent}%</b>
      </div>
      <div>
        <h4>{title}</h4>
        <p className="meta number">
          {current.toLocaleString(dateLocale)} / {target.toLocaleString(dateLocale)} XP
        </p>
      </div>
    </Card>
  );
}
