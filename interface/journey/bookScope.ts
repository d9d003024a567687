import type { DocumentRecord, LinkEntityType, LinkRecord, TimelineEventRecord } from '../../shared/records';

const HOLDS_DOCUMENTS: readonly string[] = ['part', 'chapter', 'section', 'scene'];

/** A record of the story bible goes with a book when it belongs to that book or to none. */
export const matchesEntityManuscriptScope = (entityManuscriptId: string | null, bookId: string): boolean =>
  entityManuscriptId === null || entityManuscriptId === bookId;

/** The items in order, keeping the first of each id. */
export function mergeUniqueById<Item extends { id: string }>(items: readonly Item[]): Item[] {
  const met = new Set<string>();
  return items.filter(({ id }) => !met.has(id) && met.add(id));
}

/** The book's id and those of all documents below it, nearest first. */
export function getManuscriptDocumentIds(
  manuscriptId: string,
  documents: readonly Pick<DocumentRecord, 'id' | 'parentId' | 'type'>[],
): string[] {
  const children = new Map<string | null, Pick<DocumentRecord, 'id' | 'type'>[]>();
  for (const document of documents) {
    const siblings = children.get(document.parentId);
    if (siblings) siblings.push(document);
    else children.set(document.parentId, [document]);
  }
  const ids = new Set([manuscriptId]);
  const queue = [manuscriptId];
  for (const id of queue)
    for (const child of children.get(id) ?? []) {
      if (ids.has(child.id)) continue;
      ids.add(child.id);
      if (HOLDS_DOCUMENTS.includes(child.type)) queue.push(child.id);
    }
  return [...ids];
}

/** The records of one kind that are linked, in either direction, to any of the documents. */
export function getDocumentLinkedEntityIds(
  links: readonly LinkRecord[],
  documentIds: readonly string[],
  entityType: LinkEntityType,
): Set<string> {
  const documents = new Set(documentIds);
  const linked = new Set<string>();
  for (const { sourceType, sourceId, targetType, targetId } of links) {
    if (sourceType === 'document' && documents.has(sourceId) && targetType === entityType)
      linked.add(targetId);
    if (targetType === 'document' && documents.has(targetId) && sourceType === entityType)
      linked.add(sourceId);
  }
  return linked;
}

/** The events of the book or of no book, then those linked to any document of the book. */
export function filterTimelineEventsForBook(
  events: readonly TimelineEventRecord[],
  manuscriptId: string,
  documents: readonly DocumentRecord[],
  links: readonly LinkRecord[],
): TimelineEventRecord[] {
  const bookDocuments = getManuscriptDocumentIds(manuscriptId, documents);
  const linked = getDocumentLinkedEntityIds(links, bookDocuments, 'timeline_event');
  return mergeUniqueById([
    ...events.filter((event) => matchesEntityManuscriptScope(event.manuscriptId, manuscriptId)),
    ...events.filter((event) => linked.has(event.id)),
  ]);
}
