import { documentIndex, type PlacedDocument, resolveManuscriptId } from '../books/documentBooks';
import type { LinkEntityType, LinkRecord } from '../records';

type LinkEnds = Pick<LinkRecord, 'projectId' | 'sourceType' | 'sourceId' | 'targetType' | 'targetId'>;

/** Whether a note that is linked to the document may be connected with everything in it. */
const isConnectionBookAnchor = (document: PlacedDocument, projectId: string): boolean =>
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

interface Scoped {
  projectId: string;
  /** null: it belongs to no book, and so to all of its project. */
  manuscriptId: string | null;
}

/** Whether a record of the story may be connected with another: both in one book, or one of them in all. */
export const isCharacterConnectionTargetInScope = (source: Scoped, target: Scoped): boolean =>
  target.projectId === source.projectId &&
  (source.manuscriptId === null ||
    target.manuscriptId === null ||
    target.manuscriptId === source.manuscriptId);

/** The other end of a link that touches the character. */
export function characterLinkTarget(
  characterId: string,
  link: LinkEnds,
): { type: LinkEntityType; id: string } | null {
  const isCharacter = (type: LinkEntityType, id: string) => type === 'character' && id === characterId;
  if (isCharacter(link.sourceType, link.sourceId)) return { type: link.targetType, id: link.targetId };
  if (isCharacter(link.targetType, link.targetId)) return { type: link.sourceType, id: link.sourceId };
  return null;
}

/** The note that a character's connection leads to. */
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
