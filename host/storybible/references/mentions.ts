import { referenceMentionTargets } from '../../../shared/library/referenceHtml';
import {
  type BookStorySource,
  referenceMentionKey,
  resolveReferenceMention,
} from '../../../shared/library/referenceMentions';
import type {
  ReferenceEntryRecord,
  ReferenceMentionTarget,
  ResolvedReferenceMention,
} from '../../../shared/records';
import type { WorkspaceDatabase } from '../../database/workspaceDatabase';
import { readBookStory } from '../projectStory';
import { listBooks } from './list';

/** Returns a function that finds a mentioned record. It reads the story of each book at most once. */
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

/** The mentions that an edit has added. Older ones may stay, even if their record has left the book. */
export function newMentions(entry: Content, previous: Content | null): ReferenceMentionTarget[] {
  const known = new Set(targetsOf(previous).map(referenceMentionKey));
  return targetsOf(entry).filter((target) => !known.has(referenceMentionKey(target)));
}
