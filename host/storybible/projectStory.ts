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

/** The cache of `readProjectStory`, valid until the database changes. The mention menu calls it for each query. */
const cache = new WeakMap<Database, { changes: number; stories: Map<string, GraphSource> }>();

/** All story records of a project. The lists are cached, so callers must not change them. */
export function readProjectStory(ws: WorkspaceDatabase, projectId: string): GraphSource {
  const { database } = ws;
  const { changes } = database;
  let cached = cache.get(database);
  if (cached?.changes !== changes) {
    cached = { changes, stories: new Map() };
    cache.set(database, cached);
  }
  const story = cached.stories.get(projectId) ?? {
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
  cached.stories.set(projectId, story);
  return story;
}

/** The story records of one book, which a reference entry of that book may mention. */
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
