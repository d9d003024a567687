import { documentIndex } from '../../../shared/books/documentBooks';
import type { DocumentRecord, LinkEntityType, LinkRecord } from '../../../shared/records';
import { byTitle } from '../fields/sorting';

type LinkedDocumentSummary = Pick<DocumentRecord, 'id' | 'title' | 'type' | 'wordCount'>;

type LinkEnds = Pick<LinkRecord, 'sourceType' | 'sourceId' | 'targetType' | 'targetId'>;

/** The documents that the record is linked to, in the order of the links. */
export function linkedDocumentIds(links: readonly LinkEnds[], type: LinkEntityType, id: string): Set<string> {
  const ids = new Set<string>();
  for (const { sourceType, sourceId, targetType, targetId } of links) {
    if (sourceType === type && sourceId === id && targetType === 'document') ids.add(targetId);
    if (targetType === type && targetId === id && sourceType === 'document') ids.add(sourceId);
  }
  return ids;
}

const TEXT_TYPES: readonly string[] = ['chapter', 'scene', 'article'];

/** The chapters, scenes and articles that the record is linked to, sorted by title. */
export function getLinkedDocumentsForEntity(
  links: readonly LinkEnds[],
  entityType: LinkEntityType,
  entityId: string,
  documents: readonly DocumentRecord[],
): LinkedDocumentSummary[] {
  const find = documentIndex(documents);
  return [...linkedDocumentIds(links, entityType, entityId)]
    .flatMap((id) => find(id) ?? [])
    .filter(({ type }) => TEXT_TYPES.includes(type))
    .map(({ id, title, type, wordCount }) => ({ id, title, type, wordCount }))
    .sort(byTitle);
}

/** The linked documents of all records of one type, by record id: one pass over the links, not one for each record. */
export function linkedDocumentsByEntity(
  links: readonly LinkEnds[],
  entityType: LinkEntityType,
): Map<string, Set<string>> {
  const linked = new Map<string, Set<string>>();
  const add = (id: string, documentId: string) =>
    linked.set(id, (linked.get(id) ?? new Set()).add(documentId));
  for (const { sourceType, sourceId, targetType, targetId } of links) {
    if (sourceType === entityType && targetType === 'document') add(sourceId, targetId);
    if (targetType === entityType && sourceType === 'document') add(targetId, sourceId);
  }
  return linked;
}
