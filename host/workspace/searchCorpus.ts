import type { WorkspaceSearchCorpus } from '../../shared/records';
import { getDocuments } from '../database/documents/read';
import { listProjects } from '../database/projects';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { getCharacters, getItems, getLocations, getTimelineEvents } from '../storybible/lists';

/** The records of all projects, for the search in the interface. */
function getWorkspaceSearchCorpus(ws: WorkspaceDatabase): WorkspaceSearchCorpus {
  const projects = listProjects(ws);
  const ofAll = <T>(list: (ws: WorkspaceDatabase, projectId: string) => T[]): T[] =>
    projects.flatMap(({ id }) => list(ws, id));
  return {
    projects,
    documents: ofAll(getDocuments),
    characters: ofAll(getCharacters),
    locations: ofAll(getLocations),
    timelineEvents: ofAll(getTimelineEvents),
    items: ofAll(getItems),
  };
}

export const searchOperations = { coordinated: {}, direct: { getWorkspaceSearchCorpus } };
