/*
 * Switches between the statistics and the author's journey, whose overview and map are a second
 * row of tabs inside the first. The selected tab lives outside the component: a click calls
 * `openStatsJourneyTab`, and `useStatsJourneyTab` follows the event that announces a change,
 * whoever caused it. The page also loads the graph snapshot and keeps the chart's settings, since
 * the statistics are unmounted while the journey is open.
 */
import { BookOpen, ChartColumn, Compass, Map as MapIcon } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { DocumentRecord, ProjectRecord, StyleProfileRecord, Terminology } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { trackFeatureOpened } from '../../session/featureReports';
import { useLoaded } from '../../session/useLoaded';
import { PageHead, Tabs } from '../../ui';
import page from '../../ui/pages.module.css';
import { AuthorJourneyPanel, JourneyMapPanel } from '../screens';
import {
  openStatsJourneyTab,
  STATS_JOURNEY_TAB_CHANGED_EVENT,
  type StatsJourneyTab,
  statsJourneyTab,
} from '../statsTab';
import styles from './Stats.module.css';
import type { ChartChoice } from './WritingActivity';
import { WritingStats } from './WritingStats';

/**
 * What the page needs from its host. `WritingStats` picks some of these types for its own
 * properties, so a change here reaches it too.
 */
export interface WritingStatsPageProperties {
  documents: DocumentRecord[];
  projects: ProjectRecord[];
  styleProfile: StyleProfileRecord | null;
  terms: Terminology;
  /**
   * Counts as 0 if left out; only the journey's overview receives it.
   */
  dailyGoalWords?: number;
  projectId: string | null;
  databasePath: string | null;
  onOpenPlugins(): void;
}

/** The statistics page, with tabs for the statistics and the author's journey. */
export function WritingStatsPage({
  documents,
  projects,
  styleProfile,
  terms,
  dailyGoalWords = 0,
  projectId,
  databasePath,
}: WritingStatsPageProperties) {
  const t = useTranslation();
  // One of three values, though the outer tabs know only two: both `journey` and `map` select the
  // journey there, and the inner tabs tell them apart.
  const tab = useStatsJourneyTab();
  // Stays null while the graph is switched off, because the host then rejects the request.
  const { value: graphSnapshot = null } = useLoaded(projectId, () =>
    window.lorewick.graph.getSnapshot(projectId ?? ''),
  );
  // Kept here and not in `WritingStats`, which would forget the chosen period and history with
  // each visit to the journey.
  const [chart, setChart] = useState<ChartChoice>({ period: 'day', isLegacy: false });
  // Runs on the first render and after each change of tab, so opening the page directly on the
  // journey is reported as well, and so is going from its overview to the map.
  useEffect(() => {
    if (tab !== 'stats') trackFeatureOpened(window.lorewick, 'journey');
  }, [tab]);

  return (
    <div className={page.content}>
      <PageHead
        icon={ChartColumn}
        eyebrow={t('pages.writingStats.eyebrow')}
        title={t('pages.writingStats.title')}
        line={t('pages.writingStats.description')}
      />
      <Tabs
        label={t('pages.writingStats.tabs.ariaLabel')}
        value={tab === 'stats' ? 'stats' : 'journey'}
        onChange={openStatsJourneyTab}
        className={page.tabs}
        tabs={[
          {
            value: 'stats',
            icon: ChartColumn,
            label: t('pages.writingStats.tabs.stats'),
            detail: t('pages.writingStats.tabs.statsSubtitle'),
          },
          {
            value: 'journey',
            icon: MapIcon,
            label: t('pages.writingStats.tabs.journey'),
            detail: t('pages.writingStats.tabs.journeySubtitle'),
          },
        ]}
      >
        {tab === 'stats' ? (
          <WritingStats
            {...{ documents, styleProfile, terms, graphSnapshot, databasePath }}
            chart={chart}
            onChartChange={setChart}
          />
        ) : (
          <Tabs
            asSegment
            label={t('pages.writingStats.tabs.journeyViewsAriaLabel')}
            value={tab}
            onChange={openStatsJourneyTab}
            className={styles.views}
            tabs={[
              { value: 'journey', icon: BookOpen, label: t('pages.writingStats.tabs.overview') },
              { value: 'map', icon: Compass, label: t('pages.writingStats.tabs.map') },
            ]}
          >
            {tab === 'map' ? (
              <JourneyMapPanel />
            ) : (
              <AuthorJourneyPanel
                {...{ documents, projects, dailyGoalWords, databasePath }}
                onOpenMap={() => openStatsJourneyTab('map')}
              />
            )}
          </Tabs>
        )}
      </Tabs>
    </div>
  );
}

/** The selected tab. Other pages can change it too, e.g. the home page with its links to the journey. */
function useStatsJourneyTab(): StatsJourneyTab {
  // Passes the function itself, which React calls for the first render only. It is called without
  // its object, so `read` must not depend on `this`.
  const [tab, setTab] = useState(statsJourneyTab.read);
  useEffect(() => {
    // Prefers the tab named in the event and reads the current one if the event carries no detail
    // or no tab.
    const follow = (event: Event) =>
      setTab((event as CustomEvent<{ tab?: StatsJourneyTab } | null>).detail?.tab ?? statsJourneyTab.read());
    window.addEventListener(STATS_JOURNEY_TAB_CHANGED_EVENT, follow);
    // Removes the very function that was added; without this, each visit to the page would leave a
    // listener behind.
    return () => window.removeEventListener(STATS_JOURNEY_TAB_CHANGED_EVENT, follow);
  }, []);
  return tab;
}
