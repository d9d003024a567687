import { getBookStoryContext, getBookStoryDocumentIds } from '../../shared/books/bookStory';
import type { BookStorySource } from '../../shared/library/referenceMentions';
import { getDocumentOutlines } from '../database/documents/read';
import type { Database } from '../database/engine';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import type { GraphSource } from '../graph/workspace';
import { getProjectLinks } from './links';
import {
  getCharacters,
  getItems,
  getLocations,
  getOrganizations,
  getSecrets,
  getTimelineEvents,
} from './lists';

/** What was read of each database, as long as nothing changes in it: mentions ask again at every key. */
const known = new WeakMap<Database, { changes: number; stories: Map<string, GraphSource> }>();

/** Everything that the story of a project is made of. Callers leave the lists as they are. */
export function readProjectStory(ws: WorkspaceDatabase, projectId: string): GraphSource {
  const { database } = ws;
  const { changes } = database;
  let read = known.get(database);
  if (read?.changes !== changes) {
    read = { changes, stories: new Map() };
    known.set(database, read);
  }
  const story = read.stories.get(projectId) ?? {
    projectId,
    documents: getDocumentOutlines(ws, projectId),
    links: getProjectLinks(ws, projectId),
    characters: getCharacters(ws, projectId),
    locations: getLocations(ws, projectId),
    events: getTimelineEvents(ws, projectId),
    organizations: getOrganizations(ws, projectId),
    secrets: getSecrets(ws, projectId),
    items: getItems(ws, projectId),
  };
  read.stories.set(projectId, story);
  return story;
}

/** What a reference may mention of one book. */
export function readBookStory(
  ws: WorkspaceDatabase,
  projectId: string,
  manuscriptId: string,
): BookStorySource {
  const project = readProjectStory(ws, projectId);
  const bookDocuments = getBookStoryDocumentIds(projectId, manuscriptId, project.documents);
  const items = project.items.filter((item) => item.manuscriptId === manuscriptId);
  return {
    ...getBookStoryContext({ ...project, manuscriptId, items }),
    documents: project.documents.filter(({ id }) => bookDocuments.has(id)),
  };
}
