import { documentIndex, resolveDocumentManuscriptId } from '../../shared/books/documentBooks';
import type { LinkEntityType, LinkRecord } from '../../shared/records';
import { resolveEffectiveConnectionBookScopes } from '../../shared/storybible/connectionScopes';
import { getPlaces, type Place } from '../database/documents/read';
import { mapLink } from '../database/rows/mappers';
import { nullableString } from '../database/rows/readers';
import { TAG_ENTITY_TABLES } from '../database/tags/rules';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';

type LinkEnds = Pick<LinkRecord, 'sourceType' | 'sourceId' | 'targetType' | 'targetId'>;

/**
 * The rule for relationships of items: both ends in one book, or one of them a note. Other relationships always
 * keep it. What it needs to know of the project is read once, when the first item comes up.
 */
export function itemLinkRule(ws: WorkspaceDatabase, projectId: string) {
  let places: Place[] | undefined;
  const readPlaces = () => {
    places ??= getPlaces(ws, projectId);
    return places;
  };
  const books = new Map<LinkEntityType, Map<string, string | null>>();
  /** The book of a record, null outside every book, undefined when the project has no such record. */
  const bookOf = (type: LinkEntityType, id: string) => {
    const known =
      books.get(type) ??
      (type === 'document' ? booksOfDocuments(readPlaces()) : readBooks(ws, projectId, type));
    books.set(type, known);
    return known.get(id);
  };
  const judge = (
    link: LinkEnds,
    noteMayReach: (noteId: string, ownBook: string | null, book: string | null) => boolean,
  ) => {
    const { sourceType, sourceId, targetType, targetId } = link;
    if (sourceType !== 'item' && targetType !== 'item') return true;
    const source = bookOf(sourceType, sourceId);
    const target = bookOf(targetType, targetId);
    if (source === undefined || target === undefined) return false;
    const isNote = (type: LinkEntityType, id: string) =>
      type === 'document' && documentIndex(readPlaces())(id)?.type === 'note';
    if (isNote(sourceType, sourceId)) return noteMayReach(sourceId, source, target);
    if (isNote(targetType, targetId)) return noteMayReach(targetId, target, source);
    return source === target;
  };
  return {
    /** Of a relationship that exists already: what a note once reached, it keeps. */
    isKeptBy: (link: LinkEnds): boolean => judge(link, () => true),
    /** Of one to be made: a note reaches its own book and those that it is linked to. */
    allows: (link: LinkEnds): boolean =>
      judge(link, (sourceId, ownedBookId, book) =>
        resolveEffectiveConnectionBookScopes({
          projectId,
          sourceId,
          ownedBookId,
          documents: readPlaces(),
          links: readDocumentLinks(ws, projectId),
        }).includes(book),
      ),
  };
}

const booksOfDocuments = (places: Place[]) =>
  new Map(places.map((place) => [place.id, resolveDocumentManuscriptId(place, places)]));

const readBooks = (ws: WorkspaceDatabase, projectId: string, type: LinkEntityType) =>
  new Map(
    ws.database
      .rows(`SELECT id, manuscript_id FROM ${TAG_ENTITY_TABLES[type]} WHERE project_id = :projectId`, {
        ':projectId': projectId,
      })
      .map((row) => [String(row.id), nullableString(row.manuscript_id)]),
  );

const readDocumentLinks = (ws: WorkspaceDatabase, projectId: string): LinkRecord[] =>
  ws.database
    .rows(
      `SELECT * FROM links
       WHERE project_id = :projectId AND source_type = 'document' AND target_type = 'document'`,
      { ':projectId': projectId },
    )
    .map(mapLink)
    .filter((link) => link !== null);
