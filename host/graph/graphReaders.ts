/*
 * Answers graph requests by reading records from the workspace database and handing them to the
 * snapshot builders. A workspace request reads one story per project, gathers the reference
 * entries of the books in question and puts the tags on last, since a tag attaches to nodes that
 * are already drawn. A request for a project or a single book scope goes to the plainer builder
 * and gets no tags. Finding one record reuses the workspace builder on a project cut down to that
 * record.
 */
import type {
  GraphNode,
  GraphSnapshot,
  ReferenceBookRecord,
  WorkspaceGraphSnapshot,
} from '../../shared/records';
import { isLinkEntityType } from '../../shared/records/enumerations';
import { hasBookManuscript } from '../database/documents/read';
import { getEnabledPluginIds } from '../database/features';
import { listProjects } from '../database/projects';
import { TAG_ENTITY_TABLES } from '../database/tags/rules';
import { TagStore } from '../database/tags/store';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { readBookStory, readProjectStory } from '../storybible/projectStory';
import { ReferenceLibraryStore } from '../storybible/references/store';
import { buildGraphSnapshot } from './builders';
import { addReferenceGraphLayer, addTagGraphLayer } from './layers';
import { buildWorkspaceGraphSnapshot, onlyRecord } from './workspace';

const referencesOf = (ws: WorkspaceDatabase, projectId: string, manuscriptId: string) =>
  new ReferenceLibraryStore(ws).graphEntries({
    workspacePath: ws.workspacePath,
    kind: 'book',
    projectId,
    manuscriptId,
  });

function listBooks(ws: WorkspaceDatabase, workspacePath: string): ReferenceBookRecord[] {
  // A request made for another workspace than the open one throws here, before its ids are looked
  // up in the wrong database.
  if (workspacePath !== ws.workspacePath) throw new Error('Graph workspace changed.');
  return new ReferenceLibraryStore(ws).books(workspacePath);
}

/** The graph of the whole workspace, or of one of its books. */
function getWorkspaceGraphSnapshot(
  ws: WorkspaceDatabase,
  workspacePath: string,
  manuscriptId: string | null = null,
  includeReferences = true,
): WorkspaceGraphSnapshot {
  const books = listBooks(ws, workspacePath);
  // An empty string counts as no filter, just like null.
  const chosen = manuscriptId ? books.filter(({ id }) => id === manuscriptId) : books;
  if (manuscriptId && !chosen.length) throw new Error('Invalid Graph book filter.');
  // With a filter, the story of just the project that holds the chosen book is read. The check
  // above ensures that `chosen[0]` exists then.
  const sources = listProjects(ws)
    .filter(({ id }) => !manuscriptId || id === chosen[0]?.projectId)
    .map(({ id }) => readProjectStory(ws, id));
  // Without references the map stays empty, which the builder takes as no entries for a book.
  const references = new Map(
    (includeReferences ? chosen : []).map(({ id, projectId }) => [id, referencesOf(ws, projectId, id)]),
  );
  // Gets all books, not just the chosen ones, because the snapshot returns the full list beside
  // the filtered nodes.
  const graph = buildWorkspaceGraphSnapshot(sources, books, references, manuscriptId);
  if (!getEnabledPluginIds(ws).includes('tags')) return graph;
  const { tags, assignments } = new TagStore(ws).graphData();
  return addTagGraphLayer(graph, tags, assignments, Boolean(manuscriptId));
}

/** Finds a record's graph node, which names the project and book needed to open the record. Null if it is gone. */
function resolveGraphNode(
  ws: WorkspaceDatabase,
  workspacePath: string,
  entityType: unknown,
  entityId: unknown,
): GraphNode | null {
  // Must come first: the type picks the table name that goes into the SQL text below, while the id
  // is bound as a parameter.
  if (!isLinkEntityType(entityType) || typeof entityId !== 'string') return null;
  const books = listBooks(ws, workspacePath);
  // The join gives no row for a record whose project is gone, so the answer is null then too.
  const project = ws.database.first(
    `SELECT projects.id FROM ${TAG_ENTITY_TABLES[entityType]} record
     JOIN projects ON projects.id = project_id WHERE record.id = :id`,
    { ':id': entityId },
  );
  if (!project) return null;
  const source = onlyRecord(readProjectStory(ws, String(project.id)), entityType, entityId);
  const { nodes } = buildWorkspaceGraphSnapshot([source], books, new Map());
  // The documents of the project are still among the nodes, so the record has to be picked by type
  // and id.
  return nodes.find(({ type, id }) => type === entityType && id === entityId) ?? null;
}

/** The graph of a project without its items, or of one book with its own items. */
function getGraphSnapshot(
  ws: WorkspaceDatabase,
  projectId: string,
  manuscriptId: string | null = null,
  includeReferences = false,
): GraphSnapshot {
  const project = readProjectStory(ws, projectId);
  if (!manuscriptId) return buildGraphSnapshot({ ...project, items: [] });
  if (!hasBookManuscript(ws, projectId, manuscriptId)) throw new Error('Invalid Graph book scope.');
  const story = readBookStory(ws, projectId, manuscriptId);
  // The records are those of the book, but the links are the project's whole list.
  const graph = buildGraphSnapshot({ ...story, links: project.links });
  if (!includeReferences) return graph;
  const scope = { projectId, manuscriptId };
  return addReferenceGraphLayer(graph, referencesOf(ws, projectId, manuscriptId), scope, story);
}

export const graphReaders = {
  coordinated: {},
  direct: { getWorkspaceGraphSnapshot, resolveGraphNode, getGraphSnapshot },
};
