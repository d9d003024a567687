import { setImmediate } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import { getBookCoverMediaIds } from '../../../shared/books/bookStructure';
import { documentIndex, findBook, type PlacedDocument } from '../../../shared/books/documentBooks';
import type { DocumentOutline, DocumentRecord, DocumentResult } from '../../../shared/records';
import type { Database, Row } from '../engine';
import { getMediaAsset } from '../media/assets';
import { mapDocument } from '../rows/mappers';
import { TABLES } from '../schema/tables';
import { TagStore } from '../tags/store';
import type { WorkspaceDatabase } from '../workspaceDatabase';

const RANKED_TYPES: unknown[] = ['manuscript', 'part', 'section', 'chapter', 'scene'];

const rank = ({ type }: Row): number =>
  RANKED_TYPES.includes(type) ? RANKED_TYPES.indexOf(type) : RANKED_TYPES.length;

const compareTexts = (one: unknown, other: unknown): number =>
  Number(String(one) > String(other)) - Number(String(one) < String(other));

/** Sorts by type, with books first, then by `sort_order` and age. In SQLite, sorting would copy every text. */
const inStructureOrder = (rows: Row[]): Row[] =>
  rows.sort(
    (one, other) =>
      rank(one) - rank(other) ||
      Number(one.sort_order) - Number(other.sort_order) ||
      compareTexts(one.created_at, other.created_at),
  );

interface CachedList {
  database: Database;
  stamp: string;
  documents: DocumentRecord[];
}

/** Caches the last list of each project, because reading all texts of a large library takes long. */
const cachedLists = new WeakMap<WorkspaceDatabase, Map<string, CachedList>>();

/**
 * All documents of the project, with their tags. Unchanged documents are the same objects as in the previous list, so
 * that their texts aren't sent to the interface again.
 */
export function getDocuments(ws: WorkspaceDatabase, projectId: string): DocumentRecord[] {
  const { database } = ws;
  const { stamp, inTransaction } = database;
  const lists = cachedLists.get(ws) ?? new Map<string, CachedList>();
  cachedLists.set(ws, lists);
  const cached = lists.get(projectId);
  if (cached?.database === database && cached.stamp === stamp && !inTransaction) return [...cached.documents];

  const find = documentIndex(cached?.documents ?? []);
  const rows = cached?.database === database ? readChangedRows(ws, projectId, find) : readRows(ws, projectId);
  const documents = asListed(ws, projectId, inStructureOrder(rows)).map((document) => {
    const old = find(document.id);
    return isDeepStrictEqual(old, document) ? (old as DocumentRecord) : document;
  });
  // A list read inside a transaction isn't cached: a rollback would outdate it without changing the `stamp`.
  if (!inTransaction) lists.set(projectId, { database, stamp, documents });
  return [...documents];
}

/** Fills the cache of `getDocuments`, in small steps so that other requests are handled in between. */
export async function readDocumentsAhead(ws: WorkspaceDatabase, projectId: string): Promise<void> {
  const { database } = ws;
  const { stamp } = database; // if the database changes after this, `getDocuments` reads again
  const rows: Row[] = [];
  for (let step: Row[] = [{}]; step.length > 0; rows.push(...step)) {
    await setImmediate();
    step = ws.database.rows(
      `SELECT rowid AS place, * FROM documents WHERE project_id = :projectId AND rowid > :last
       ORDER BY rowid LIMIT 50`,
      { ':projectId': projectId, ':last': rows.at(-1)?.place ?? 0 },
    );
  }
  const documents = asListed(ws, projectId, inStructureOrder(rows));
  cachedLists.set(ws, new Map([[projectId, { database, stamp, documents }]]));
}

const readRows = (ws: WorkspaceDatabase, projectId: string): Row[] =>
  ws.database.rows('SELECT * FROM documents WHERE project_id = :projectId', { ':projectId': projectId });

const OUTLINE = Object.keys(TABLES.documents ?? {}).filter((column) => column !== 'content');

/** As `readRows`, but takes a text from the previous list if its length and `updated_at` are unchanged. */
function readChangedRows(
  ws: WorkspaceDatabase,
  projectId: string,
  find: (id: string) => DocumentRecord | undefined,
): Row[] {
  const rows = ws.database.rows(
    `SELECT ${OUTLINE.join(', ')}, octet_length(content) AS size FROM documents WHERE project_id = :projectId`,
    { ':projectId': projectId },
  );
  return rows.map(({ size, ...row }) => {
    const old = find(String(row.id));
    if (old && old.updatedAt === row.updated_at && Buffer.byteLength(old.content) === size)
      return { ...row, content: old.content };
    const text = ws.database.first('SELECT content FROM documents WHERE id = :id', { ':id': row.id ?? null });
    return { ...row, ...text };
  });
}

/** As `getDocuments`, but without texts, tags and `bookCoverPaths`. */
export const getDocumentOutlines = (ws: WorkspaceDatabase, projectId: string): DocumentOutline[] =>
  inStructureOrder(
    ws.database.rows(`SELECT ${OUTLINE.join(', ')} FROM documents WHERE project_id = :projectId`, {
      ':projectId': projectId,
    }),
  ).map(mapDocument);

/** The documents with the given ids, as in `getDocuments`, but without reading the whole project. */
export const getListedDocuments = (
  ws: WorkspaceDatabase,
  projectId: string,
  ids: readonly string[],
): DocumentRecord[] =>
  asListed(
    ws,
    projectId,
    ids.flatMap((id) => ws.database.rows('SELECT * FROM documents WHERE id = :id', { ':id': id })),
  );

function asListed(ws: WorkspaceDatabase, projectId: string, rows: Row[]): DocumentRecord[] {
  if (!rows.length) return [];
  const tags = new TagStore(ws).tagsByProject('document', projectId);
  return rows.map((row) => {
    const document = resolveBookCovers(ws, mapDocument(row));
    return { ...document, canonicalTags: tags.get(document.id) ?? [] };
  });
}

export function getDocumentByIdOrNull(ws: WorkspaceDatabase, id: string): DocumentRecord | null {
  const row = ws.database.first('SELECT * FROM documents WHERE id = :id', { ':id': id });
  return row && resolveBookCovers(ws, mapDocument(row));
}

export function getDocumentById(ws: WorkspaceDatabase, id: string): DocumentRecord {
  const document = getDocumentByIdOrNull(ws, id);
  if (!document) throw new Error(`Document not found: ${id}`);
  return document;
}

/** Returns a changed document together with its project's list. */
export function withProjectList(ws: WorkspaceDatabase, id: string): DocumentResult {
  const document = getDocumentById(ws, id);
  return { document, documents: getDocuments(ws, document.projectId) };
}

const getDocumentsForDocument = (ws: WorkspaceDatabase, id: string): DocumentRecord[] =>
  getDocuments(ws, getDocumentById(ws, id).projectId);

export const hasBookManuscript = (ws: WorkspaceDatabase, projectId: string, manuscriptId: string): boolean =>
  ws.database.number(
    `SELECT count(*) FROM documents WHERE id = :id AND project_id = :projectId AND type = 'manuscript'`,
    { ':id': manuscriptId, ':projectId': projectId },
  ) > 0;

/** Adds the image files of a book's spine and back cover; other documents have none. */
function resolveBookCovers(ws: WorkspaceDatabase, document: DocumentRecord): DocumentRecord {
  if (document.type !== 'manuscript') return document;
  const { spine, back } = getBookCoverMediaIds(document.layoutSettings);
  const pathOf = (mediaId: string | null) => {
    const asset = mediaId && getMediaAsset(ws, mediaId);
    return asset && asset.projectId === document.projectId ? asset.filePath : null;
  };
  return { ...document, bookCoverPaths: { spine: pathOf(spine), back: pathOf(back) } };
}

/** A document's position in the tree of documents, which can be read without its text. */
export type DocumentNode = PlacedDocument & Pick<DocumentRecord, 'sortOrder' | 'createdAt'>;

const SELECT_NODE = 'SELECT id, project_id, parent_id, type, sort_order, created_at FROM documents';

/** The nodes of all documents of a project, in the order of `getDocuments`. */
export const getDocumentNodes = (ws: WorkspaceDatabase, projectId: string): DocumentNode[] =>
  inStructureOrder(
    ws.database.rows(`${SELECT_NODE} WHERE project_id = :projectId`, { ':projectId': projectId }),
  ).map(mapDocument);

export function findDocumentNode(ws: WorkspaceDatabase, id: string): DocumentNode | undefined {
  const row = ws.database.first(`${SELECT_NODE} WHERE id = :id`, { ':id': id });
  return row ? mapDocument(row) : undefined;
}

export function requireDocumentNode(ws: WorkspaceDatabase, id: string): DocumentNode {
  const node = findDocumentNode(ws, id);
  if (!node) throw new Error(`Document not found: ${id}`);
  return node;
}

/** The `sortOrder` for a new document that comes last under its parent. */
export const getNextSortOrder = (ws: WorkspaceDatabase, projectId: string, parentId: string | null): number =>
  ws.database.number(
    'SELECT max(sort_order) + 1 FROM documents WHERE project_id = :projectId AND parent_id = :parentId',
    { ':projectId': projectId, ':parentId': parentId },
  );

/** The id of the book that contains the document. Reads only its ancestors. */
export const resolveManuscriptIdForDocument = (
  ws: WorkspaceDatabase,
  document: PlacedDocument,
): string | null =>
  findBook<PlacedDocument>(document, (id) => findDocumentNode(ws, id), { sameProject: false })?.id ?? null;

export const documentReaders = {
  coordinated: {},
  direct: {
    getDocuments,
    getDocumentById,
    getDocumentByIdOrNull,
    getDocumentsForDocument,
    hasBookManuscript,
  },
};
