/*
 * Shows what the figures say about the way the author writes: vocabulary, habits and the project's
 * graph. Vocabulary and graph depend on data that may not exist, and each is then replaced by an
 * open section with an explanatory text. Habits are shown in either case, with a sentence about
 * the strongest weekday only if `isStrongestWeekday` accepts them. The figures arrive already
 * computed, so this code only chooses and formats.
 */
import { Clock, Share2, TrendingUp } from 'lucide-react';
import { useLocale } from '../../i18n';
import { Chip } from '../../ui';
import type { WritingAnalytics } from './analytics';
import { isStrongestWeekday } from './insights';
import styles from './Stats.module.css';
import { CollapsibleStatsSection, OpenStatsSection, StatsGroup } from './StatsSection';
import type { StatRows } from './statRows';

export function WritingAnalysis({
  analytics,
  rows,
  hasStyle,
}: {
  /**
   * Supplies the word lists, the habits and the test for a graph, while the figures shown as rows
   * come from `rows`. Both must stem from the same computation, or the sentence about habits could
   * contradict the rows above it.
   */
  analytics: WritingAnalytics;
  rows: StatRows;
  /** Whether the author's style has been analysed. */
  hasStyle: boolean;
}) {
  const { t, dateLocale } = useLocale();
  const text = (key: string) => t(`pages.writingStats.${key}`);
  const { habits, vocabulary } = analytics;
  return (
    <StatsGroup title={text('groups.writingAnalysis')} line={text('groups.writingAnalysisHint')}>
      {hasStyle ? (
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
        line={text('scopes.allWriting')}
        opensAtFirst={false}
        rows={rows.habits}
      >
        {isStrongestWeekday(habits) && (
          <p>
            {t('pages.writingStats.stats.habitsWhy', {
              averageWords: habits.averageWordsPerDay.toLocaleString(dateLocale),
              weekday: habits.mostProductiveWeekday,
              multiplier: habits.productivityMultiplier?.toLocaleString(dateLocale),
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
  );
}

/**
 * A labelled row of words, used for the frequent and the overused ones, which differ only in
 * style.
 */
function WordChipList({
  label,
  words,
  isTooMuch,
}: {
  label: string;
  /**
   * The words serve as React keys too, so a list must not contain the same word twice.
   */
  words: readonly string[];
  isTooMuch?: boolean;
}) {
  // Leaves out the label as well, so that no heading stands above an empty row.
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
