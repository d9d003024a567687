import { documentIndex, type PlacedDocument, resolveManuscriptId } from '../books/documentBooks';
import type { LinkEntityType, LinkRecord } from '../records';

type LinkEnds = Pick<LinkRecord, 'projectId' | 'sourceType' | 'sourceId' | 'targetType' | 'targetId'>;

/** Whether a document is a book of the project. A note that is linked to it may be connected with its records. */
const isConnectionBookAnchor = (document: PlacedDocument, projectId: string): boolean =>
  document.projectId === projectId && document.type === 'manuscript';

/**
 * Returns the ids of the books whose records may be connected with the record `sourceId`: its own book (null if it has
 * none), and for a note also all books that it is linked to.
 */
export function resolveEffectiveConnectionBookScopes(input: {
  projectId: string;
  sourceId: string;
  /** The type of the record `sourceId`; a document by default. */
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

interface Scoped {
  projectId: string;
  /** null if the record is shared by all books of the project. */
  manuscriptId: string | null;
}

/** Whether two records may be connected: they must belong to the same book, or one of them to all books. */
export const isCharacterConnectionTargetInScope = (source: Scoped, target: Scoped): boolean =>
  target.projectId === source.projectId &&
  (source.manuscriptId === null ||
    target.manuscriptId === null ||
    target.manuscriptId === source.manuscriptId);

/** Returns the record at the other end of a character's link, or null if the link isn't one of the character's. */
export function characterLinkTarget(
  characterId: string,
  link: LinkEnds,
): { type: LinkEntityType; id: string } | null {
  const isCharacter = (type: LinkEntityType, id: string) => type === 'character' && id === characterId;
  if (isCharacter(link.sourceType, link.sourceId)) return { type: link.targetType, id: link.targetId };
  if (isCharacter(link.targetType, link.targetId)) return { type: link.sourceType, id: link.sourceId };
  return null;
}

/** Returns the note with this id if a character of the given project and book may be connected with it. */
export function resolveCharacterConnectionNote<Placed extends PlacedDocument>(
  noteId: string,
  projectId: string,
  { manuscriptId }: { manuscriptId: string | null },
  documents: readonly Placed[],
): Placed | null {
  const note = documentIndex(documents)(noteId);
  if (note?.type !== 'note') return null;
  const target = { projectId: note.projectId, manuscriptId: resolveManuscriptId(note, documents) };
  return isCharacterConnectionTargetInScope({ projectId, manuscriptId }, target) ? note : null;
}
