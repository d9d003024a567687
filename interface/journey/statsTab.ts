/** Which part of the statistics page is open, for all workspaces alike. */
const STATS_JOURNEY_TABS = ['stats', 'journey', 'map'] as const;
export type StatsJourneyTab = (typeof STATS_JOURNEY_TABS)[number];

/** Its detail names the tab. */
export const STATS_JOURNEY_TAB_CHANGED_EVENT = 'lorewick:stats-journey-tab-changed';
const STORAGE_KEY = 'lorewick.stats-journey.tab';

export function readStatsJourneyTab(): StatsJourneyTab {
  try {
    const stored = localStorage.getItem(STORAGE_KEY);
    return STATS_JOURNEY_TABS.find((tab) => tab === stored) ?? 'journey';
  } catch {
    return 'journey';
  }
}

export function writeStatsJourneyTab(tab: StatsJourneyTab): void {
  try {
    localStorage.setItem(STORAGE_KEY, tab);
  } catch {
    // The page opens on its usual tab next time.
  }
}

export function openStatsJourneyTab(tab: StatsJourneyTab): void {
  writeStatsJourneyTab(tab);
  window.dispatchEvent(new CustomEvent(STATS_JOURNEY_TAB_CHANGED_EVENT, { detail: { tab } }));
}
