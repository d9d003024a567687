import data from './catalogue.data';

export type MilestoneCategory = (typeof data.milestones)[number]['category'];
export type MilestoneRarity = (typeof data.milestones)[number]['rarity'];
export type LabelParams = Readonly<Record<string, string | number>>;

export interface MilestoneRule {
  type: string;
  /** The number that unlocks the milestone, e.g. of words. Missing for habits, e.g. writing at night. */
  min?: number;
}

export interface MilestoneDefinition {
  id: string;
  category: MilestoneCategory;
  rarity: MilestoneRarity;
  xp: number;
  rule: MilestoneRule;
  /** The text key below "authorJourney.milestones". */
  labelKey: string;
  labelParams?: LabelParams;
  /** The milestone's name is secret until it is unlocked, except on the journey map. Never suggested as a goal. */
  hidden?: boolean;
  /** The milestone can unlock again, at most once a day, but brings experience (XP) only the first time. */
  repeatable?: boolean;
  requiresPrestige?: number;
}

/** An ordered list of milestones. In a chain, each requires the one before it; an evolution track only counts them. */
interface MilestoneChain {
  id: string;
  labelKey: string;
  milestoneIds: readonly string[];
}
type EvolutionTrack = MilestoneChain;

interface MilestoneCollection extends MilestoneChain {
  category: string;
  rewardBadgeKey: string;
  rewardXp: number;
}

export type MapColumn = 'left' | 'center' | 'right';
interface JourneyMapNode {
  milestoneId: string;
  column: MapColumn;
}
export interface JourneyMapRegion {
  id: string;
  labelKey: string;
  subtitleKey: string;
  unlocksKey: string;
  emoji: string;
  tone: 'gold' | 'blue' | 'purple' | 'pink' | 'amber';
  nodes: readonly JourneyMapNode[];
}

/** Milestones that are reached at the same time unlock and get their XP in this order. */
export const MILESTONE_CATALOG: readonly MilestoneDefinition[] = data.milestones;
export const MILESTONE_BY_ID: ReadonlyMap<string, MilestoneDefinition> = new Map(
  MILESTONE_CATALOG.map((milestone) => [milestone.id, milestone]),
);
export const MILESTONE_CHAINS: readonly MilestoneChain[] = data.chains;
export const COLLECTION_DEFINITIONS: readonly MilestoneCollection[] = data.collections;
export const EVOLUTION_TRACKS: readonly EvolutionTrack[] = data.tracks;
export const JOURNEY_MAP_REGIONS: readonly JourneyMapRegion[] = data.regions;

const getChainForMilestone = (milestoneId: string): MilestoneChain | null =>
  MILESTONE_CHAINS.find((chain) => chain.milestoneIds.includes(milestoneId)) ?? null;

/** Null for a milestone that is in no chain, or the first in its chain. */
export function getPreviousChainMilestoneId(milestoneId: string): string | null {
  const members = getChainForMilestone(milestoneId)?.milestoneIds ?? [];
  return members[members.indexOf(milestoneId) - 1] ?? null;
}

export const getCollectionDefinitionById = (collectionId: string): MilestoneCollection | undefined =>
  COLLECTION_DEFINITIONS.find(({ id }) => id === collectionId);
