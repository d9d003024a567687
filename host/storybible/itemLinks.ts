import { documentIndex, resolveDocumentManuscriptId } from '../../shared/books/documentBooks';
import type { LinkEntityType, LinkRecord } from '../../shared/records';
import { resolveEffectiveConnectionBookScopes } from '../../shared/storybible/connectionScopes';
import { type DocumentNode, getDocumentNodes } from '../database/documents/read';
import { mapLink } from '../database/rows/mappers';
import { nullableString } from '../database/rows/readers';
import { TAG_ENTITY_TABLES } from '../database/tags/rules';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';

type LinkEnds = Pick<LinkRecord, 'sourceType' | 'sourceId' | 'targetType' | 'targetId'>;

/**
 * The rule for links of items: both records belong to the same book or both to none, or one of them is a note. Links
 * without an item are always allowed. The documents of the project are read at most once.
 */
export function itemLinkRule(ws: WorkspaceDatabase, projectId: string) {
  let documents: DocumentNode[] | undefined;
  const readDocuments = () => {
    documents ??= getDocumentNodes(ws, projectId);
    return documents;
  };
  const books = new Map<LinkEntityType, Map<string, string | null>>();
  /** The book of a record, null outside every book, undefined when the project has no such record. */
  const bookOf = (type: LinkEntityType, id: string) => {
    const known =
      books.get(type) ??
      (type === 'document' ? booksOfDocuments(readDocuments()) : readBooks(ws, projectId, type));
    books.set(type, known);
    return known.get(id);
  };
  const isAllowed = (
    link: LinkEnds,
    mayLinkNote: (noteId: string, ownBook: string | null, book: string | null) => boolean,
  ) => {
    const { sourceType, sourceId, targetType, targetId } = link;
    if (sourceType !== 'item' && targetType !== 'item') return true;
    const source = bookOf(sourceType, sourceId);
    const target = bookOf(targetType, targetId);
    if (source === undefined || target === undefined) return false;
    const isNote = (type: LinkEntityType, id: string) =>
      type === 'document' && documentIndex(readDocuments())(id)?.type === 'note';
    if (isNote(sourceType, sourceId)) return mayLinkNote(sourceId, source, target);
    if (isNote(targetType, targetId)) return mayLinkNote(targetId, target, source);
    return source === target;
  };
  return {
    /** A note keeps its existing links to items, even if it is no longer linked to their book. */
    allowsExisting: (link: LinkEnds): boolean => isAllowed(link, () => true),
    /** A note can only be linked to items of its own book and of the books that it is linked to. */
    allowsNew: (link: LinkEnds): boolean =>
      isAllowed(link, (sourceId, ownedBookId, book) =>
        resolveEffectiveConnectionBookScopes({
          projectId,
          sourceId,
          ownedBookId,
          documents: readDocuments(),
          links: readDocumentLinks(ws, projectId),
        }).includes(book),
      ),
  };
}

const booksOfDocuments = (documents: DocumentNode[]) =>
  new Map(documents.map((document) => [document.id, resolveDocumentManuscriptId(document, documents)]));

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
