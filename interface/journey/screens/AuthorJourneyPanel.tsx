import type { DocumentRecord, ProjectRecord } from '../../../shared/records';
import { useAuthorJourney } from '../context';

export interface AuthorJourneyPanelProperties {
  documents: DocumentRecord[];
  projects: ProjectRecord[];
  /** 0 without a daily goal. */
  dailyGoalWords: number;
  /** The workspace's database file. */
  workspaceKey?: string | null;
  onOpenMap?(): void;
}

/** The overview of the author's journey. */
export function AuthorJourneyPanel(_: AuthorJourneyPanelProperties) {
  useAuthorJourney();
  return <div />;
}
