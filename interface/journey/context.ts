import { createContext, useContext } from 'react';
import type { AuthorRank } from './levels';
import type { MapPathFilter, MapStatusFilter } from './mapRules';
import type { JourneyMission, NearUnlockHint } from './missions';
import type { AuthorJourneyProfile } from './profile';
import type { EvaluatedMilestone } from './rules';

export interface AuthorJourney {
  profile: AuthorJourneyProfile;
  rank: AuthorRank;
  /** All of the catalogue, in its order. */
  milestones: readonly EvaluatedMilestone[];
  /** At most three, nearest first. */
  nearUnlock: readonly NearUnlockHint[];
  /** At most five. */
  currentMissions: readonly JourneyMission[];
  allMissions: readonly JourneyMission[];
  /** The milestone that lends the author a title; `formatMilestoneLabelById` names it. */
  dynamicTitleId: string | null;
  fortuneClaimable: boolean;
  /** Credits what a document has grown. Comes before the saved document reaches the list. */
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

/** What the journey map shows; the filters are kept, the selection is not. */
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
