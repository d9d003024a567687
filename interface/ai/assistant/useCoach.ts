import { useEffect, useMemo, useState } from 'react';
import { useLocale } from '../../i18n';
import { useAuthorJourneyOptional } from '../../journey/context';
import { computeWritingAnalytics, computeWritingScore } from '../../journey/stats';
import { STATS_JOURNEY_TAB_CHANGED_EVENT, statsJourneyTab } from '../../journey/statsTab';
import { useOpenWorkspace } from '../../session/openWorkspace';
import {
  greetingKey,
  type StatsJourneyBrief,
  suggestNext,
  summarizeJourney,
  summarizeStats,
} from './coachAdvice';
import type { RequestContext } from './requestContext';
import type { StatsJourneyPromptContext } from './taskPrompts';

/** The writing coach's data. It is only computed while the statistics page is open, else null. */
export function useCoach(
  context: RequestContext,
): { context: StatsJourneyPromptContext; brief: StatsJourneyBrief } | null {
  const { t, dateLocale } = useLocale();
  const { documents, project, terms } = context;
  const isCoaching = context.mode === 'stats-journey';
  const activeTab = useStatsTab(isCoaching);
  const journey = useAuthorJourneyOptional();
  const { databasePath } = useOpenWorkspace();
  return useMemo(() => {
    if (!isCoaching) return null;
    const figures = computeWritingAnalytics({
      ...{ documents, terms, databasePath, dateLocale },
      ...{ styleProfile: null, graphSnapshot: null },
    });
    const { wordsToday } = figures.daily;
    const goal = figures.goals[0]?.goal ?? null;
    return {
      context: {
        activeTab,
        projectName: project?.name ?? null,
        statsSummary: summarizeStats(figures),
        journeySummary: journey && summarizeJourney(journey, t, dateLocale),
      },
      brief: {
        greeting: t(`ai.assistant.${greetingKey(new Date().getHours())}`),
        score: computeWritingScore({
          wordsToday,
          dailyGoalWords: goal,
          currentStreak: figures.streaks.current,
        }),
        suggestions: suggestNext({ wordsToday, goal }, journey?.currentMissions ?? [], t, dateLocale),
      },
    };
  }, [isCoaching, documents, terms, databasePath, dateLocale, activeTab, project, journey, t]);
}

/** Follows the open tab of the statistics page, which other views can change too. */
function useStatsTab(isShown: boolean) {
  const [tab, setTab] = useState(statsJourneyTab.read);
  useEffect(() => {
    if (!isShown) return;
    const read = () => setTab(statsJourneyTab.read());
    read();
    window.addEventListener(STATS_JOURNEY_TAB_CHANGED_EVENT, read);
    return () => window.removeEventListener(STATS_JOURNEY_TAB_CHANGED_EVENT, read);
  }, [isShown]);
  return tab;
}
