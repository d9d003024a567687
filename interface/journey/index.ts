/** What screens may use of the author's journey. Everything here is figures and rules; `screens/` and `stats/` draw them. */

// The fixed tables: 59 milestones, their chains, collections and evolution tracks, and the regions of the map.
export {
  COLLECTION_DEFINITIONS,
  EVOLUTION_TRACKS,
  type EvolutionTrack,
  getCollectionDefinitionById,
  getPreviousChainMilestoneId,
  JOURNEY_MAP_REGIONS,
  type JourneyMapNode,
  type JourneyMapRegion,
  type MapColumn,
  MILESTONE_BY_ID,
  MILESTONE_CATALOG,
  MILESTONE_CHAINS,
  type MilestoneCategory,
  type MilestoneChain,
  type MilestoneCollection,
  type MilestoneDefinition,
  type MilestoneRarity,
} from './catalogue';
// Everything about the author: profile, rank, milestones, missions, and claiming the fortune.
// The map's filters and its selected milestone.
// The workspace's key (its database file), for `createWritingSession`.
export {
  type AuthorJourney,
  type JourneyMap,
  useAuthorJourney,
  useAuthorJourneyOptional,
  useJourneyMap,
  useJourneyMapOptional,
  useWorkspaceKey,
} from './context';

// Days: keys such as 2026-03-05, weeks from Monday, "2h 15m".
export * from './dates';
// The quote of the day and what it pays.
export { DAILY_FORTUNE_XP, getDailyFortuneQuoteKey } from './fortune';
// Words, minutes and sessions by day; figures of one workspace: `createWritingSession(useWorkspaceKey())`.
export { createWritingSession, type DailyWritingStats, type WritingSession } from './history';
// Names of milestones, missions, progress bars and titles.
export {
  formatCollectionToastName,
  formatMilestoneLabel,
  formatMilestoneLabelById,
  formatMilestoneName,
} from './labels';
// Levels, rank titles ("authorJourney.ranks.<titleKey>") and the way to the next level.
export * from './levels';
// Filters, node states, lock reasons, progress bars.
export * from './mapRules';
export type { JourneyMission, JourneyUnit, NearUnlockHint } from './missions';
export type { AuthorJourneyProfile, LegacyManuscript, MilestoneStat, PersonalBests } from './profile';
// One milestone with its progress, and every figure of the author's writing (`buildMilestoneContext`).
export { buildMilestoneContext, type EvaluatedMilestone, isUnlocked, type MilestoneContext } from './rules';
// The badge and the name of a quarter.
export { formatSeasonLabel, getSeasonBadgeKey, getSeasonBadgeTier } from './seasons';
// Characters and locations of the workspace; loaded once by the provider.
export { EMPTY_STORY_BIBLE_COUNTS, type StoryBibleCounts } from './storyBibleCounts';
