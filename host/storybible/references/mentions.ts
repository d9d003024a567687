import { getBookStoryContext, getBookStoryDocumentIds } from '../../../shared/bookStory';
import type {
  ReferenceEntryRecord,
  ReferenceMentionTarget,
  ResolvedReferenceMention,
} from '../../../shared/records';
import { referenceMentionTargets } from '../../../shared/referenceHtml';
import {
  type BookStorySource,
  referenceMentionKey,
  resolveReferenceMention,
} from '../../../shared/referenceMentions';
import { getDocuments } from '../../database/documents/read';
import type { WorkspaceDatabase } from '../../database/workspaceDatabase';
import { getProjectLinks } from '../links';
import {
  getCharacters,
  getItems,
  getLocations,
  getOrganizations,
  getSecrets,
  getTimelineEvents,
} from '../lists';
import { listBooks } from './list';

/** What a reference may mention of one book. */
export function readBookStory(
  ws: WorkspaceDatabase,
  projectId: string,
  manuscriptId: string,
): BookStorySource {
  const documents = getDocuments(ws, projectId);
  const bookDocuments = getBookStoryDocumentIds(projectId, manuscriptId, documents);
  const story = getBookStoryContext({
    projectId,
    manuscriptId,
    documents,
    links: getProjectLinks(ws, projectId),
    characters: getCharacters(ws, projectId),
    locations: getLocations(ws, projectId),
    events: getTimelineEvents(ws, projectId),
    organizations: getOrganizations(ws, projectId),
    secrets: getSecrets(ws, projectId),
    items: getItems(ws, projectId).filter((item) => item.manuscriptId === manuscriptId),
  });
  return { ...story, documents: documents.filter(({ id }) => bookDocuments.has(id)) };
}

/** Resolves mentions against the books as they are now; each book's story is read at most once. */
export function mentionResolver(ws: WorkspaceDatabase) {
  const books = listBooks(ws.database);
  const stories = new Map<string, BookStorySource>();
  return (target: ReferenceMentionTarget): ResolvedReferenceMention | null => {
    const { projectId, manuscriptId } = target;
    if (!books.some((book) => book.id === manuscriptId && book.projectId === projectId)) return null;
    const story = stories.get(manuscriptId) ?? readBookStory(ws, projectId, manuscriptId);
    stories.set(manuscriptId, story);
    return resolveReferenceMention(story, target);
  };
}

type Content = Pick<ReferenceEntryRecord, 'content' | 'contentFormat'>;

const targetsOf = (entry: Content | null): ReferenceMentionTarget[] =>
  entry?.contentFormat === 'html' ? referenceMentionTargets(entry.content) : [];

/** The mentions that an edit has added. Those that were there stay, even when their record has left the book. */
export function newMentions(entry: Content, previous: Content | null): ReferenceMentionTarget[] {
  const known = new Set(targetsOf(previous).map(referenceMentionKey));
  return targetsOf(entry).filter((target) => !known.has(referenceMentionKey(target)));
}
