import {
  normalizeReferenceSearch,
  referenceDisplayTitle,
  referencePreview,
} from '../../../shared/library/referenceText';
import type {
  ReferenceBookRecord,
  ReferenceEntryRecord,
  ReferenceListEntry,
  ReferenceListInput,
  ReferenceListPage,
  ReferenceScope,
  ReferenceType,
} from '../../../shared/records';
import { REFERENCE_TYPES } from '../../../shared/records/enumerations';
import { foldText } from '../../../shared/text/fold';
import type { Database, Params, Row } from '../../database/engine';

export const isReferenceType = (value: unknown): value is ReferenceType =>
  (REFERENCE_TYPES as readonly unknown[]).includes(value);

/** A part of a WHERE clause with its parameters. */
interface Condition {
  sql: string;
  params?: Params;
}

const inBook = (name: `:${string}`, manuscriptId: string): Condition => ({
  sql: `id IN (SELECT reference_id FROM reference_books WHERE manuscript_id = ${name})`,
  params: { [name]: manuscriptId },
});

/** Limits a request to its scope: all entries of the workspace, or those of one book. */
export function scopeCondition(db: Database, scope: ReferenceScope): Condition {
  if (scope.kind === 'workspace') return { sql: '1' };
  const isBook =
    scope.kind === 'book' &&
    db.first(`SELECT project_id FROM documents WHERE id = :id AND type = 'manuscript'`, {
      ':id': String(scope.manuscriptId),
    })?.project_id === scope.projectId;
  if (!isBook) throw new Error('Invalid Reference book scope.');
  return inBook(':book', scope.manuscriptId);
}

/** All books of the workspace. An entry can be associated with each of them. */
export const listBooks = (db: Database): ReferenceBookRecord[] =>
  db
    .rows(
      `SELECT documents.id, title, project_id, projects.name FROM documents
       JOIN projects ON projects.id = project_id
       WHERE type = 'manuscript' ORDER BY projects.name, title, documents.id`,
    )
    .map((row) => ({
      id: String(row.id),
      title: String(row.title),
      projectId: String(row.project_id),
      projectName: String(row.name),
    }));

const ORDERS = new Map<unknown, string>([
  ['updated', 'updated_at DESC'],
  ['newest', 'created_at DESC'],
  ['title', 'display_sort'],
]);

export function listReferences(db: Database, input: ReferenceListInput): ReferenceListPage {
  const conditions = [
    scopeCondition(db, input),
    ...typeCondition(input.type),
    ...searchCondition(input.query),
    ...(input.favorites === true ? [{ sql: 'favorite = 1' }] : []),
    ...associationCondition(db, input.association),
  ];
  const order = ORDERS.get(input.sort ?? 'updated');
  if (!order) throw new Error('Invalid Reference sort.');
  const limit = Math.min(Math.max(wholeNumber(input.limit, 30), 1), 100);
  const offset = Math.max(wholeNumber(input.offset, 0), 0);
  const where = conditions.map(({ sql }) => sql).join(' AND ');
  const params: Params = Object.assign({}, ...conditions.map((condition) => condition.params));
  const page = db.rows(
    `SELECT * FROM reference_entries WHERE ${where} ORDER BY ${order}, id LIMIT :limit OFFSET :offset`,
    { ...params, ':limit': limit, ':offset': offset },
  );
  return {
    entries: page.map((row) => toListEntry(readEntry(db, row))),
    total: db.number(`SELECT count(*) FROM reference_entries WHERE ${where}`, params),
    limit,
    offset,
  };
}

const wholeNumber = (value: unknown, fallback: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? Math.floor(value) : fallback;

function typeCondition(type: unknown): Condition[] {
  if (type === undefined) return [];
  if (!isReferenceType(type)) throw new Error('Invalid Reference type.');
  return [{ sql: 'type = :type', params: { ':type': type } }];
}

function searchCondition(query: unknown): Condition[] {
  if (query === undefined || query === null) return [];
  if (typeof query !== 'string') throw new Error('Invalid Reference search.');
  if (!query.trim()) return [];
  return [
    {
      // Entries last saved by an earlier version have accents in `search_text`, so the query is tried with them too.
      sql: '(instr(search_text, :folded) > 0 OR instr(search_text, :query) > 0)',
      params: { ':folded': foldText(query.trim()), ':query': normalizeReferenceSearch(query.trim()) },
    },
  ];
}

function associationCondition(db: Database, association: string | undefined): Condition[] {
  if (!association || association === 'all') return [];
  if (association === 'unassociated')
    return [{ sql: 'id NOT IN (SELECT reference_id FROM reference_books)' }];
  if (!listBooks(db).some(({ id }) => id === association)) {
    throw new Error('Invalid Reference association filter.');
  }
  return [inBook(':association', association)];
}

export function readEntry(db: Database, row: Row): ReferenceEntryRecord {
  const books = db.rows(
    'SELECT manuscript_id FROM reference_books WHERE reference_id = :id ORDER BY manuscript_id',
    { ':id': row.id ?? null },
  );
  return {
    id: String(row.id),
    type: row.type as ReferenceType,
    content: String(row.content),
    contentFormat: row.content_format === 'html' ? 'html' : 'plain',
    title: String(row.title),
    source: String(row.source),
    attribution: String(row.attribution),
    context: String(row.context),
    favorite: row.favorite === 1,
    bookIds: books.map((book) => String(book.manuscript_id)),
    createdAt: String(row.created_at),
    updatedAt: String(row.updated_at),
  };
}

const toListEntry = (entry: ReferenceEntryRecord): ReferenceListEntry => ({
  id: entry.id,
  type: entry.type,
  title: entry.title,
  favorite: entry.favorite,
  bookIds: entry.bookIds,
  createdAt: entry.createdAt,
  updatedAt: entry.updatedAt,
  displayTitle: referenceDisplayTitle(entry),
  preview: referencePreview(entry.content, entry.contentFormat),
});

export function findReference(db: Database, scope: ReferenceScope, id: string): ReferenceEntryRecord | null {
  const { sql, params } = scopeCondition(db, scope);
  const row = db.first(`SELECT * FROM reference_entries WHERE id = :id AND ${sql}`, { ...params, ':id': id });
  return row && readEntry(db, row);
}
