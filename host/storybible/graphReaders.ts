import type { GraphNode, GraphSnapshot, WorkspaceGraphSnapshot } from '../../shared/records';
import { isLinkEntityType } from '../../shared/records/enumerations';
import { getDocuments, hasBookManuscript } from '../database/documents/read';
import { getEnabledPluginIds } from '../database/features';
import { listProjects } from '../database/projects';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { buildGraphSnapshot } from '../graph/builders';
import { addReferenceGraphLayer, addTagGraphLayer } from '../graph/layers';
import { buildWorkspaceGraphSnapshot, type GraphSource } from '../graph/workspace';
import { getProjectLinks } from './links';
import {
  getCharacters,
  getItems,
  getLocations,
  getOrganizations,
  getSecrets,
  getTimelineEvents,
} from './lists';
import { readBookStory } from './references/mentions';
import { ReferenceLibraryStore } from './references/store';
import { TagStore } from './tags/store';

const readSource = (ws: WorkspaceDatabase, projectId: string): GraphSource => ({
  projectId,
  documents: getDocuments(ws, projectId),
  links: getProjectLinks(ws, projectId),
  characters: getCharacters(ws, projectId),
  locations: getLocations(ws, projectId),
  events: getTimelineEvents(ws, projectId),
  organizations: getOrganizations(ws, projectId),
  secrets: getSecrets(ws, projectId),
  items: getItems(ws, projectId),
});

const referencesOf = (ws: WorkspaceDatabase, projectId: string, manuscriptId: string) =>
  new ReferenceLibraryStore(ws).graphEntries({
    workspacePath: ws.workspacePath,
    kind: 'book',
    projectId,
    manuscriptId,
  });

/** The story of the whole workspace, or of one of its books. */
function getWorkspaceGraphSnapshot(
  ws: WorkspaceDatabase,
  workspacePath: string,
  manuscriptId: string | null = null,
  includeReferences = true,
): WorkspaceGraphSnapshot {
  if (workspacePath !== ws.workspacePath) throw new Error('Graph workspace changed.');
  const books = new ReferenceLibraryStore(ws).books(workspacePath);
  const chosen = manuscriptId ? books.filter(({ id }) => id === manuscriptId) : books;
  if (manuscriptId && !chosen.length) throw new Error('Invalid Graph book filter.');
  const sources = listProjects(ws)
    .filter(({ id }) => !manuscriptId || id === chosen[0]?.projectId)
    .map(({ id }) => readSource(ws, id));
  const references = new Map(
    (includeReferences ? chosen : []).map(({ id, projectId }) => [id, referencesOf(ws, projectId, id)]),
  );
  const graph = buildWorkspaceGraphSnapshot(sources, books, references, manuscriptId);
  if (!getEnabledPluginIds(ws).includes('tags')) return graph;
  const { tags, assignments } = new TagStore(ws).graphData();
  return addTagGraphLayer(graph, tags, assignments, Boolean(manuscriptId));
}

/** Where a record belongs, so that its page can be opened; null for what is no story record. */
function resolveGraphNode(
  ws: WorkspaceDatabase,
  workspacePath: string,
  entityType: unknown,
  entityId: unknown,
): GraphNode | null {
  if (!isLinkEntityType(entityType) || typeof entityId !== 'string') return null;
  const { nodes } = getWorkspaceGraphSnapshot(ws, workspacePath, null, false);
  return nodes.find(({ type, id }) => type === entityType && id === entityId) ?? null;
}

/** The linked records of a project without its items, or those of one book with the book's own items. */
function getGraphSnapshot(
  ws: WorkspaceDatabase,
  projectId: string,
  manuscriptId: string | null = null,
  includeReferences = false,
): GraphSnapshot {
  if (!manuscriptId) return buildGraphSnapshot({ ...readSource(ws, projectId), items: [] });
  if (!hasBookManuscript(ws, projectId, manuscriptId)) throw new Error('Invalid Graph book scope.');
  const story = readBookStory(ws, projectId, manuscriptId);
  const graph = buildGraphSnapshot({ ...story, links: getProjectLinks(ws, projectId) });
  if (!includeReferences) return graph;
  const scope = { projectId, manuscriptId };
  return addReferenceGraphLayer(graph, referencesOf(ws, projectId, manuscriptId), scope, story);
}

export const graphReaders = {
  coordinated: {},
  direct: { getWorkspaceGraphSnapshot, resolveGraphNode, getGraphSnapshot },
};
