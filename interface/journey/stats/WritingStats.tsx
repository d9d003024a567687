import {
  BookOpen,
  Calendar,
  ChartLine,
  Clock,
  FileText,
  Flame,
  type LucideIcon,
  PenLine,
  Share2,
  Sparkles,
  Target,
  TrendingUp,
  Zap,
} from 'lucide-react';
import { useMemo } from 'react';
import type { GraphSnapshot } from '../../../shared/records';
import { useLocale } from '../../i18n';
import { useToday } from '../../session/today';
import { Chip, ProgressBar, SegmentedControl, Select } from '../../ui';
import { useAuthorJourney } from '../context';
import { percentOf } from '../percent';
import { LivingBookshelfPanel } from '../screens';
import { ActivityCalendar } from './ActivityCalendar';
import { computeWritingAnalytics } from './analytics';
import type { WritingGoal } from './goals';
import { createWritingHistory, PERIODS, type WritingHistoryPeriod } from './historyBuckets';
import { type InsightKey, isStrongestWeekday, type WritingInsight } from './insights';
import styles from './Stats.module.css';
import { CollapsibleStatsSection, OpenStatsSection, StatsGroup } from './StatsSection';
import { createStatRows } from './statRows';
import { WordsOverTimeChart } from './WordsOverTimeChart';
import type { WritingStatsPageProperties } from './WritingStatsPage';

/** What the chart of words shows. */
export interface ChartChoice {
  period: WritingHistoryPeriod;
  /** What earlier versions recorded for no workspace in particular. */
  isLegacy: boolean;
}

interface Properties
  extends Pick<WritingStatsPageProperties, 'documents' | 'styleProfile' | 'terms' | 'databasePath'> {
  graphSnapshot: GraphSnapshot | null;
  chart: ChartChoice;
  onChartChange(chart: ChartChoice): void;
}

/** The figures of the author's writing, group by group. */
export function WritingStats({
  documents,
  styleProfile,
  terms,
  databasePath,
  graphSnapshot,
  chart,
  onChartChange,
}: Properties) {
  const { t, dateLocale } = useLocale();
  const { writingHistory } = useAuthorJourney().profile;
  const today = useToday();
  const { manuscript, chapter } = terms;
  // The history is read from the storage: that it has changed shows in the profile's copy, and in the date.
  const analytics = useMemo(
    () =>
      computeWritingAnalytics({
        documents,
        styleProfile,
        terms: { manuscript, chapter },
        graphSnapshot,
        databasePath,
        dateLocale,
      }),
    [
      documents,
      styleProfile,
      manuscript,
      chapter,
      graphSnapshot,
      databasePath,
      dateLocale,
      writingHistory,
      today,
    ],
  );
  const rows = useMemo(() => createStatRows(analytics, t, dateLocale), [analytics, t, dateLocale]);
  const { habits, vocabulary } = analytics;
  const text = (key: string) => t(`pages.writingStats.${key}`);
  const hasBooks = analytics.progress.manuscripts > 0;
  const noBooks = !hasBooks && <p>{text('noBooks')}</p>;
  const allWriting = text('scopes.allWriting');

  return (
    <div className={styles.stats}>
      <StatsGroup title={text('groups.quickOverview')} line={text('groups.quickOverviewHint')}>
        {analytics.insights.length > 0 && <WritingInsightsPanel insights={analytics.insights} />}
        <CollapsibleStatsSection
          sectionId="progress"
          icon={PenLine}
          title={text('sections.progress')}
          line={text('scopes.booksOnly')}
          rows={hasBooks ? rows.progress : []}
        >
          {noBooks}
        </CollapsibleStatsSection>
      </StatsGroup>
      <StatsGroup title={text('groups.livingBookshelf')}>
        <LivingBookshelfPanel documents={documents} className={styles.bookshelf} />
      </StatsGroup>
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
          <WordsOverTime {...{ databasePath, chart, onChartChange, today }} />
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
          <ActivityCalendar cells={analytics.streaks.heatmap} />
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
      <StatsGroup title={text('groups.manuscript')} line={text('groups.manuscriptHint')}>
        <CollapsibleStatsSection
          sectionId="manuscript"
          icon={BookOpen}
          title={text('sections.manuscript')}
          line={text('scopes.booksOnly')}
          rows={hasBooks ? rows.manuscript : []}
        >
          {noBooks}
        </CollapsibleStatsSection>
        {analytics.goals.length > 0 && <Goals goals={analytics.goals} />}
      </StatsGroup>
      <StatsGroup title={text('groups.writingAnalysis')} line={text('groups.writingAnalysisHint')}>
        {styleProfile ? (
          <CollapsibleStatsSection
            sectionId="vocabulary"
            icon={TrendingUp}
            title={text('sections.vocabulary')}
            line={text('scopes.styleAnalysis')}
            opensAtFirst={false}
            rows={rows.vocabulary}
          >
            <WordChipList label={text('stats.mostUsedWords')} words={vocabulary.mostUsedWords} />
            <WordChipList label={text('stats.overusedWords')} words={vocabulary.overusedWords} isTooMuch />
          </CollapsibleStatsSection>
        ) : (
          <OpenStatsSection icon={TrendingUp} title={text('sections.vocabulary')}>
            <p>{text('vocabularyEmpty')}</p>
          </OpenStatsSection>
        )}
        <CollapsibleStatsSection
          sectionId="habits"
          icon={Clock}
          title={text('sections.habits')}
          line={allWriting}
          opensAtFirst={false}
          rows={rows.habits}
        >
          {isStrongestWeekday(habits) && (
            <p>
              {t('pages.writingStats.stats.habitsWhy', {
                averageWords: habits.averageWordsPerDay.toLocaleString(dateLocale),
                weekday: habits.mostProductiveWeekday,
                multiplier: habits.productivityMultiplier,
                sharePercent: habits.sharePercent,
              })}
            </p>
          )}
        </CollapsibleStatsSection>
        {analytics.graph ? (
          <CollapsibleStatsSection
            sectionId="graph"
            icon={Share2}
            title={text('sections.graph')}
            line={text('scopes.currentProject')}
            opensAtFirst={false}
            rows={rows.graph}
          />
        ) : (
          <OpenStatsSection icon={Share2} title={text('sections.graph')}>
            <p>{text('graphEmpty')}</p>
          </OpenStatsSection>
        )}
      </StatsGroup>
    </div>
  );
}

function WordsOverTime({
  databasePath,
  chart,
  onChartChange,
  today,
}: Pick<Properties, 'databasePath' | 'chart' | 'onChartChange'> & { today: string }) {
  const { t, dateLocale } = useLocale();
  const { writingHistory } = useAuthorJourney().profile;
  const { period, isLegacy } = chart;
  const { buckets, best } = useMemo(() => {
    const history = createWritingHistory(isLegacy ? undefined : databasePath);
    const buckets = history.getWritingHistoryBuckets(period, dateLocale);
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

const INSIGHT_ICONS: Readonly<Record<InsightKey, LucideIcon>> = {
  streak: Flame,
  pages: FileText,
  averageChapter: BookOpen,
  weekday: Clock,
  avgWritingDay: ChartLine,
  paceToFinish: Target,
};

function WritingInsightsPanel({ insights }: { insights: readonly WritingInsight[] }) {
  const { t, dateLocale } = useLocale();
  const written = (params: WritingInsight['params']) =>
    Object.fromEntries(
      Object.entries(params).map(([name, value]) => [
        name,
        typeof value === 'number' ? value.toLocaleString(dateLocale) : value,
      ]),
    );
  return (
    <OpenStatsSection
      icon={Sparkles}
      title={t('pages.writingStats.sections.insights')}
      line={t('pages.writingStats.insightsSubtitle')}
    >
      <ul className={styles.insights}>
        {insights.map(({ key, params }) => {
          const Icon = INSIGHT_ICONS[key];
          return (
            <li key={key}>
              <Icon />
              {t(`pages.writingStats.insights.${key}`, written(params))}
            </li>
          );
        })}
      </ul>
    </OpenStatsSection>
  );
}

function Goals({ goals }: { goals: readonly WritingGoal[] }) {
  const { t, dateLocale } = useLocale();
  return (
    <OpenStatsSection
      icon={Target}
      title={t('pages.writingStats.sections.goals')}
      line={t('pages.writingStats.scopes.booksOnly')}
    >
      <ul className={styles.goals}>
        {goals.map(({ document, currentWords, goal, label }) => {
          const percent = percentOf(currentWords, goal);
          return (
            <li key={document.id}>
              <b>{document.title}</b>
              <span>
                {currentWords.toLocaleString(dateLocale)} / {goal.toLocaleString(dateLocale)}
              </span>
              <ProgressBar value={percent} label={document.title} isGoal />
              <small>
                {label} · {percent}%
              </small>
            </li>
          );
        })}
      </ul>
    </OpenStatsSection>
  );
}

function WordChipList({
  label,
  words,
  isTooMuch,
}: {
  label: string;
  words: readonly string[];
  isTooMuch?: boolean;
}) {
  if (words.length === 0) return null;
  return (
    <div>
      <p className="meta">{label}</p>
      <p className={styles.words}>
        {words.map((word) => (
          <Chip key={word} className={isTooMuch ? styles.tooMuch : styles.much}>
            {word}
          </Chip>
        ))}
      </p>
    </div>
  );
}
