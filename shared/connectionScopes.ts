import { documentIndex, type PlacedDocument } from './documentBooks';
import type { LinkEntityType, LinkRecord } from './records';

type LinkEnds = Pick<LinkRecord, 'projectId' | 'sourceType' | 'sourceId' | 'targetType' | 'targetId'>;

/** Whether a note that is linked to the document may be connected with everything in it. */
export const isConnectionBookAnchor = (document: PlacedDocument, projectId: string): boolean =>
  document.projectId === projectId && document.type === 'manuscript';

/**
 * The books whose records may be connected with a source: its own, null when it has none, and for a note also
 * every book that it is linked to.
 */
export function resolveEffectiveConnectionBookScopes(input: {
  projectId: string;
  sourceId: string;
  /** What the source is, where that is not known from its id. */
  sourceType?: LinkEntityType;
  ownedBookId: string | null;
  documents: readonly PlacedDocument[];
  links: readonly LinkEnds[];
}): (string | null)[] {
  const { projectId, sourceId, sourceType = 'document', ownedBookId, documents, links } = input;
  const find = documentIndex(documents);
  const source = sourceType === 'document' ? find(sourceId) : undefined;
  if (source?.type !== 'note' || source.projectId !== projectId) return [ownedBookId];
  const scopes = new Set([ownedBookId]);
  for (const link of links) {
    if (link.projectId !== projectId) continue;
    const { sourceType: from, targetType: to } = link;
    if (from !== 'document' || to !== 'document') continue;
    const otherId =
      link.sourceId === sourceId ? link.targetId : link.targetId === sourceId ? link.sourceId : '';
    const other = find(otherId);
    if (other && isConnectionBookAnchor(other, projectId)) scopes.add(other.id);
  }
  return [...scopes].sort((one, next) => (one ?? '').localeCompare(next ?? ''));
}
