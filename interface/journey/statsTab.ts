import { rememberedChoice } from '../session/remembered';

/** The tabs of the statistics page. The selected one is the same for all workspaces. */
const STATS_JOURNEY_TABS = ['stats', 'journey', 'map'] as const;
export type StatsJourneyTab = (typeof STATS_JOURNEY_TABS)[number];

/** `detail.tab` is the new tab. */
export const STATS_JOURNEY_TAB_CHANGED_EVENT = 'lorewick:stats-journey-tab-changed';
export const statsJourneyTab = rememberedChoice('lorewick.stats-journey.tab', STATS_JOURNEY_TABS, 'journey');

export function openStatsJourneyTab(tab: StatsJourneyTab): void {
  statsJourneyTab.write(tab);
  window.dispatchEvent(new CustomEvent(STATS_JOURNEY_TAB_CHANGED_EVENT, { detail: { tab } }));
}
