/*
 * Draws one column for each bucket it is given, with a bar scaled against `maxWords` and a label
 * below where the axis has room. Hovering or focusing a bar stores its key, and the next render
 * looks that key up to show the bucket's label and word count in a tooltip. The bar whose dates
 * include today is the one reached with the Tab key; `moveFocusWithArrows` on the container
 * handles the arrow keys for the others.
 */
import { Crown } from 'lucide-react';
import { useState } from 'react';
import { useLocale } from '../../i18n';
import { getLocalDateKey } from '../../session/dates';
import { classes } from '../../ui';
import {
  getChartAxisLabel,
  shouldShowChartAxisLabel,
  type WritingHistoryBucket,
  type WritingHistoryPeriod,
} from './historyBuckets';
import { moveFocusWithArrows } from './rovingFocus';
import styles from './WordsOverTimeChart.module.css';

/**
 * Bar heights in pixels. With `maxWords` at 1000, a bucket of 250 words gets 28, while one of 10
 * words would get 1 and is raised to `SHORTEST`, so even an empty bucket keeps a bar to hover and
 * focus.
 */
const TALLEST = 112;
const SHORTEST = 4;

/** A bar for each day, week, month or year; the best one is crowned. */
export function WordsOverTimeChart({
  buckets,
  maxWords,
  period,
}: {
  buckets: readonly WritingHistoryBucket[];
  /** The word count of the highest bar, but at least 1, because the heights are computed by dividing by it. */
  maxWords: number;
  period: WritingHistoryPeriod;
}) {
  const { t, dateLocale } = useLocale();
  // Holds the key instead of the bucket: if the buckets change and the key is gone, the lookup
  // finds nothing and the tooltip disappears.
  const [hoveredKey, setHoveredKey] = useState<string | null>(null);
  const hovered = buckets.find(({ key }) => key === hoveredKey);
  const today = getLocalDateKey();
  // Comparing the keys as text gives the order of the dates because they are written year first
  // with padded zeros. Both ends belong to the bucket.
  const isPresent = ({ startDate, endDate }: WritingHistoryBucket) => startDate <= today && today <= endDate;
  const wordsOf = ({ words }: WritingHistoryBucket) =>
    t('pages.writingStats.chartHoverWords', { count: words.toLocaleString(dateLocale) });

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only handles the keys of the bars inside.
    <div className={styles.chart} onKeyDown={moveFocusWithArrows}>
      {hovered && (
        <p aria-hidden="true" className={styles.tooltip}>
          {hovered.label}
          <b>{wordsOf(hovered)}</b>
        </p>
      )}
      {buckets.map((bucket, index) => {
        const { key, label, words } = bucket;
        // A chart without words has no best bar, because `maxWords` is at least 1 and never equals
        // 0.
        const isBest = words === maxWords;
        return (
          <div key={key} className={classes(styles.column, isBest && styles.best)}>
            {isBest && (
              <span className={styles.crown}>
                <Crown />
                <span>{t('pages.writingStats.bestDay')}</span>
              </span>
            )}
            <button
              type="button"
              aria-label={wordsOf(bucket)}
              aria-description={label}
              tabIndex={isPresent(bucket) ? 0 : -1}
              data-present={isPresent(bucket)}
              className={styles.bar}
              style={{ height: Math.max(SHORTEST, Math.round((words / maxWords) * TALLEST)) }}
              onPointerEnter={() => setHoveredKey(key)}
              onPointerLeave={() => setHoveredKey(null)}
              onFocus={() => setHoveredKey(key)}
              onBlur={() => setHoveredKey(null)}
            />
            <span title={label} className={styles.label}>
              {shouldShowChartAxisLabel(index, period, buckets.length) &&
                getChartAxisLabel(bucket, period, dateLocale)}
            </span>
          </div>
        );
      })}
    </div>
  );
}
