/*
 * Computes the analytics once from documents, style profile, graph and stored history, turns them
 * into rows, and distributes both among the groups of the statistics tab. Because the computation
 * is memoised, it runs again only when one of its inputs, the recorded history or the day changes.
 * Choosing another period for the chart therefore renders this component without repeating it.
 * Insights and goals appear only if there are some, and figures about books give way to a hint
 * when there is no book.
 */
import {
  BookOpen,
  ChartLine,
  Clock,
  FileText,
  Flame,
  type LucideIcon,
  PenLine,
  Sparkles,
  Target,
} from 'lucide-react';
import { useMemo } from 'react';
import type { GraphSnapshot } from '../../../shared/records';
import { useLocale } from '../../i18n';
import { useToday } from '../../session/today';
import { ProgressBar } from '../../ui';
import { useAuthorJourney } from '../context';
import { percentOf } from '../percent';
import { LivingBookshelfPanel } from '../screens';
import { computeWritingAnalytics } from './analytics';
import type { WritingGoal } from './goals';
import type { InsightKey, WritingInsight } from './insights';
import styles from './Stats.module.css';
import { CollapsibleStatsSection, OpenStatsSection, StatsGroup } from './StatsSection';
import { createStatRows } from './statRows';
import { type ChartChoice, WritingActivity } from './WritingActivity';
import { WritingAnalysis } from './WritingAnalysis';
import type { WritingStatsPageProperties } from './WritingStatsPage';

interface Properties
  extends Pick<WritingStatsPageProperties, 'documents' | 'styleProfile' | 'terms' | 'databasePath'> {
  /**
   * Null while no graph is available; the analysis then shows a text in place of the graph
   * figures.
   */
  graphSnapshot: GraphSnapshot | null;
  /**
   * Owned by the page and only passed through here to the chart.
   */
  chart: ChartChoice;
  onChartChange(chart: ChartChoice): void;
}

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
  // Used twice: it renews the analytics below, and it is passed to the chart, which has a memo of
  // its own.
  const today = useToday();
  // Taken apart so that the memo below depends on the two texts. A new `terms` object with the
  // same texts then causes no new computation.
  const { manuscript, chapter } = terms;
  // The history is read from local storage, so `writingHistory` and `today` are dependencies only to notice changes.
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
  // Relies on `analytics` keeping its identity between renders; that is why the memo above matters
  // here too.
  const rows = useMemo(() => createStatRows(analytics, t, dateLocale), [analytics, t, dateLocale]);
  const text = (key: string) => t(`pages.writingStats.${key}`);
  // Counts manuscripts, not words: a book that is still empty shows its rows with zeros and not
  // the hint.
  const hasBooks = analytics.progress.manuscripts > 0;
  // Is `false` when there are books, which React renders as nothing. The two sections that use it
  // also pass an empty list of rows in the opposite case, so rows and hint never appear together.
  const noBooks = !hasBooks && <p>{text('noBooks')}</p>;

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
      <WritingActivity
        {...{ rows, databasePath, chart, onChartChange, today }}
        days={analytics.streaks.heatmap}
      />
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
      <WritingAnalysis {...{ analytics, rows }} hasStyle={!!styleProfile} />
    </div>
  );
}

/**
 * The `Record` type demands an entry for each `InsightKey`, so a new kind of insight does not pass
 * the type check until it has an icon here.
 */
const INSIGHT_ICONS: Readonly<Record<InsightKey, LucideIcon>> = {
  streak: Flame,
  pages: FileText,
  averageChapter: BookOpen,
  weekday: Clock,
  avgWritingDay: ChartLine,
  paceToFinish: Target,
};

/**
 * The insights arrive as keys with parameters and become sentences here, through the translation
 * with the same key. A new insight therefore needs a translation as well as an icon.
 */
function WritingInsightsPanel({ insights }: { insights: readonly WritingInsight[] }) {
  const { t, dateLocale } = useLocale();
  // Formats the numbers among the parameters for the author's locale and leaves texts as they are:
  // 1200 becomes "1,200" in American English, and the name of a weekday stays unchanged.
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
          // Needs a capital letter, because JSX would take a lowercase name for an HTML element.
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

/**
 * The goals in the order in which they arrive, each with its words, a bar and a percentage.
 */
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
          // Computed once for both the bar and the text, so the two cannot differ: 1500 of 2000
          // words give 75.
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
