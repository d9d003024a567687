import { type PlacedDocument, resolveDocumentManuscriptId } from '../../shared/documentBooks';
import type { LinkEntityType, LinkRecord } from '../../shared/records';
import { asDocumentType } from '../../shared/records/enumerations';
import type { Database } from '../database/engine';
import { nullableString } from '../database/rows/readers';

const TABLES: Readonly<Record<Exclude<LinkEntityType, 'document'>, string>> = {
  character: 'characters',
  location: 'locations',
  timeline_event: 'timeline_events',
  secret: 'secrets',
  organization: 'organizations',
  item: 'items',
};

type LinkEnds = Pick<LinkRecord, 'sourceType' | 'sourceId' | 'targetType' | 'targetId'>;

/**
 * Tells of links that exist already whether they keep the rule for items: both ends in one book, or one a note.
 * Links without an item always do. What the rule needs is read once for all links of the project.
 */
export function itemLinkRule(db: Database, projectId: string): (link: LinkEnds) => boolean {
  const documents = readPlacedDocuments(db, projectId);
  const notes = new Set(documents.filter(({ type }) => type === 'note').map(({ id }) => id));
  const books = new Map<LinkEntityType, Map<string, string | null>>();
  /** The book of a record, null outside every book, undefined when the project has no such record. */
  const bookOf = (type: LinkEntityType, id: string) => {
    const known = books.get(type) ?? readBooks(db, projectId, type, documents);
    books.set(type, known);
    return known.get(id);
  };
  return ({ sourceType, sourceId, targetType, targetId }) => {
    if (sourceType !== 'item' && targetType !== 'item') return true;
    const source = bookOf(sourceType, sourceId);
    const target = bookOf(targetType, targetId);
    if (source === undefined || target === undefined) return false;
    const note = sourceType === 'document' ? sourceId : targetType === 'document' ? targetId : '';
    return source === target || notes.has(note);
  };
}

const readPlacedDocuments = (db: Database, projectId: string): PlacedDocument[] =>
  db
    .rows('SELECT id, project_id, parent_id, type FROM documents WHERE project_id = :projectId', {
      ':projectId': projectId,
    })
    .map((row) => ({
      id: String(row.id),
      projectId: String(row.project_id),
      parentId: nullableString(row.parent_id),
      type: asDocumentType(row.type),
    }));

function readBooks(
  db: Database,
  projectId: string,
  type: LinkEntityType,
  documents: PlacedDocument[],
): Map<string, string | null> {
  if (type === 'document') {
    return new Map(
      documents.map((document) => [document.id, resolveDocumentManuscriptId(document, documents)]),
    );
  }
  const rows = db.rows(`SELECT id, manuscript_id FROM ${TABLES[type]} WHERE project_id = :projectId`, {
    ':projectId': projectId,
  });
  return new Map(rows.map((row) => [String(row.id), nullableString(row.manuscript_id)]));
}
