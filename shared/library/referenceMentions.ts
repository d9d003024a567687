import type { BookStoryContext } from '../books/bookStory';
import type {
  DocumentOutline,
  ReferenceBookRecord,
  ReferenceMentionCandidate,
  ReferenceMentionTarget,
  ResolvedReferenceMention,
} from '../records';
import { buildStoryEntityMentionItems, mentionableDocumentTypes } from '../storybible/mentionItems';

/** All records of one book that an entry of the reference library can mention. */
export type BookStorySource = Pick<
  BookStoryContext,
  'characters' | 'locations' | 'events' | 'organizations' | 'items' | 'secrets'
> & { documents: DocumentOutline[] };

/** Equal for mentions of the same record, if it was chosen from the records of the same book. */
export const referenceMentionKey = (target: ReferenceMentionTarget): string =>
  JSON.stringify([target.projectId, target.manuscriptId, target.entityType, target.entityId]);

export const buildReferenceMentionCandidates = (
  book: ReferenceBookRecord,
  source: BookStorySource,
  query: string,
): ReferenceMentionCandidate[] =>
  buildStoryEntityMentionItems(query, source.characters, source.locations, {
    ...source,
    projectId: book.projectId,
    manuscriptId: book.id,
    timelineEvents: source.events,
  }).map(({ id: entityId, isCreate: _, ...item }) => {
    const target = {
      projectId: book.projectId,
      manuscriptId: book.id,
      entityType: item.entityType,
      entityId,
    };
    return {
      ...item,
      ...target,
      id: referenceMentionKey(target),
      bookTitle: book.title,
      projectName: book.projectName,
    };
  });

const LISTS = {
  character: 'characters',
  location: 'locations',
  timeline_event: 'events',
  organization: 'organizations',
  secret: 'secrets',
  item: 'items',
  document: 'documents',
} as const;

/** The current name of a mentioned record. Null if it was deleted or no longer belongs to the book. */
export function resolveReferenceMention(
  source: BookStorySource,
  target: ReferenceMentionTarget,
): ResolvedReferenceMention | null {
  const records: readonly { id: string; projectId: string; name?: string; title?: string; type?: string }[] =
    source[LISTS[target.entityType]];
  const found = records.find(({ id, projectId }) => id === target.entityId && projectId === target.projectId);
  if (!found) return null;
  const { projectId, manuscriptId, entityType, entityId } = target;
  const label = found.name ?? found.title ?? '';
  const mention = { projectId, manuscriptId, entityType, entityId, label };
  if (entityType !== 'document') return mention;
  const documentType = mentionableDocumentTypes.find((type) => type === found.type);
  return documentType ? { ...mention, documentType } : null;
}
