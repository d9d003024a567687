/*
 * Lays out the sections about when the author wrote: daily figures, words over time, streaks,
 * calendar and productivity. Four of them show rows or cells that were computed by the caller,
 * whereas the chart builds its own buckets from the stored history in `WordsOverTime`. The choice
 * of period and history belongs to the caller: the two controls report a new `ChartChoice`, and
 * the chart follows when that choice comes back as a property.
 */
import { Calendar, Flame, TrendingUp, Zap } from 'lucide-react';
import { useMemo } from 'react';
import { useLocale, useTranslation } from '../../i18n';
import { SegmentedControl, Select } from '../../ui';
import { useAuthorJourney } from '../context';
import { ActivityCalendar } from './ActivityCalendar';
import type { WritingAnalytics } from './analytics';
import { createWritingHistory, PERIODS, type WritingHistoryPeriod } from './historyBuckets';
import styles from './Stats.module.css';
import { CollapsibleStatsSection, StatsGroup } from './StatsSection';
import type { StatRows } from './statRows';
import { WordsOverTimeChart } from './WordsOverTimeChart';

/** The author's choices for the chart of words over time. */
export interface ChartChoice {
  period: WritingHistoryPeriod;
  /** Shows the history that earlier versions recorded independently of workspaces. */
  isLegacy: boolean;
}

/**
 * What the chart section needs. `WritingActivity` gathers these in a rest object and passes them
 * on to `WordsOverTime` untouched.
 */
interface ChartProperties {
  /**
   * Null is handed on as null; it is not the same as undefined, which selects the legacy history.
   */
  databasePath: string | null;
  chart: ChartChoice;
  /**
   * Receives the complete choice, so each control must repeat the field it does not change.
   * Otherwise picking a period would lose the chosen history.
   */
  onChartChange(chart: ChartChoice): void;
  /**
   * The current day. It is not shown, but a new value makes the buckets be built again after
   * midnight.
   */
  today: string;
}

/** When the author has written, and how much. */
export function WritingActivity({
  rows,
  days,
  ...chart
}: ChartProperties & { rows: StatRows; days: WritingAnalytics['streaks']['heatmap'] }) {
  const t = useTranslation();
  const text = (key: string) => t(`pages.writingStats.${key}`);
  const allWriting = text('scopes.allWriting');
  return (
    <StatsGroup title={text('groups.writingActivity')} line={text('groups.writingActivityHint')}>
      <CollapsibleStatsSection
        sectionId="daily"
        icon={Calendar}
        title={text('sections.daily')}
        line={allWriting}
        rows={rows.daily}
      />
      <CollapsibleStatsSection
        sectionId="words-over-time"
        icon={TrendingUp}
        title={text('chartTitle')}
        line={allWriting}
        opensAtFirst={false}
      >
        <WordsOverTime {...chart} />
      </CollapsibleStatsSection>
      <CollapsibleStatsSection
        sectionId="streaks"
        icon={Flame}
        title={text('sections.streaks')}
        line={allWriting}
        opensAtFirst={false}
        rows={rows.streaks}
      />
      <CollapsibleStatsSection
        sectionId="activity-calendar"
        icon={Calendar}
        title={text('heatmapTitle')}
        line={allWriting}
        opensAtFirst={false}
      >
        <ActivityCalendar cells={days} />
      </CollapsibleStatsSection>
      <CollapsibleStatsSection
        sectionId="productivity"
        icon={Zap}
        title={text('sections.productivity')}
        line={allWriting}
        opensAtFirst={false}
        rows={rows.productivity}
      />
    </StatsGroup>
  );
}

/**
 * The chart with its two controls. The controls stay visible when there is nothing to draw, so
 * that the author can still switch to another period or history.
 */
function WordsOverTime({ databasePath, chart, onChartChange, today }: ChartProperties) {
  const { t, dateLocale } = useLocale();
  const { writingHistory } = useAuthorJourney().profile;
  const { period, isLegacy } = chart;
  // `writingHistory` and `today` are not used inside the callback. They are dependencies because
  // the history is looked up by path, and without them the chart would keep old buckets after new
  // writing or a change of day.
  const { buckets, best } = useMemo(() => {
    const history = createWritingHistory(isLegacy ? undefined : databasePath);
    const buckets = history.getWritingHistoryBuckets(period, dateLocale);
    // The best bucket is null for an empty list, which leads to the text instead of the chart. Its
    // word count sets the scale below, raised to 1 so that a best bucket of 0 words does not cause
    // a division by zero.
    return { buckets, best: history.getWritingHistorySummary(buckets).bestBucket };
  }, [isLegacy, databasePath, period, dateLocale, writingHistory, today]);
  return (
    <>
      <div className={styles.tools}>
        <Select
          label={t('pages.writingStats.historyScope')}
          hideLabel
          value={isLegacy ? 'legacy' : 'workspace'}
          onChange={(scope) => onChartChange({ period, isLegacy: scope === 'legacy' })}
          options={[
            { value: 'workspace', label: t('pages.writingStats.scopes.allWriting') },
            { value: 'legacy', label: t('pages.writingStats.legacyHistory') },
          ]}
        />
        <SegmentedControl
          label={t('pages.writingStats.chartTitle')}
          value={period}
          onChange={(value) => onChartChange({ period: value, isLegacy })}
          options={PERIODS.map((value) => ({ value, label: t(`pages.writingStats.periods.${value}`) }))}
        />
      </div>
      {best ? (
        <WordsOverTimeChart buckets={buckets} maxWords={Math.max(1, best.words)} period={period} />
      ) : (
        <p>{t('pages.writingStats.activityEmpty')}</p>
      )}
    </>
  );
}
