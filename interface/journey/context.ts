import { createContext, useContext } from 'react';
import type { AuthorRank } from './levels';
import type { MapPathFilter, MapStatusFilter } from './mapRules';
import type { JourneyMission, NearUnlockHint } from './missions';
import type { AuthorJourneyProfile } from './profile';
import type { EvaluatedMilestone } from './rules';

export interface AuthorJourney {
  profile: AuthorJourneyProfile;
  rank: AuthorRank;
  /** All milestones, in the order of the catalogue. */
  milestones: readonly EvaluatedMilestone[];
  /** Milestones that are almost reached: at most three, nearest first. */
  nearUnlock: readonly NearUnlockHint[];
  /** The first five of `allMissions`. */
  currentMissions: readonly JourneyMission[];
  allMissions: readonly JourneyMission[];
  /** The milestone whose name is the author's current title: see `formatMilestoneLabelById`. */
  dynamicTitleId: string | null;
  fortuneClaimable: boolean;
  /** Credits the words that a save added. Must be called before `documents` contains the new word count. */
  notifyDocumentWordsSaved(documentId: string, wordCount: number): void;
  claimFortune(): void;
}

export const AuthorJourneyContext = createContext<AuthorJourney | null>(null);
export const useAuthorJourneyOptional = (): AuthorJourney | null => useContext(AuthorJourneyContext);

export function useAuthorJourney(): AuthorJourney {
  const journey = useContext(AuthorJourneyContext);
  if (!journey) throw new Error('useAuthorJourney must be used within AuthorJourneyProvider');
  return journey;
}

/** Filters and selection of the journey map. Only the filters are stored. */
export interface JourneyMap {
  pathFilter: MapPathFilter;
  setPathFilter(filter: MapPathFilter): void;
  statusFilter: MapStatusFilter;
  setStatusFilter(filter: MapStatusFilter): void;
  selectedNodeId: string | null;
  setSelectedNodeId(milestoneId: string | null): void;
}

export const JourneyMapContext = createContext<JourneyMap | null>(null);
export const useJourneyMapOptional = (): JourneyMap | null => useContext(JourneyMapContext);

export function useJourneyMap(): JourneyMap {
  const map = useContext(JourneyMapContext);
  if (!map) throw new Error('useJourneyMap must be used within JourneyMapProvider');
  return map;
}
