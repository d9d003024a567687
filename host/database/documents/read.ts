import { setImmediate } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import { getBookCoverMediaIds } from '../../../shared/books/bookStructure';
import { documentIndex, findBook, type PlacedDocument } from '../../../shared/books/documentBooks';
import type { DocumentAnswer, DocumentOutline, DocumentRecord } from '../../../shared/records';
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

/** Books first, then by place and age. SQLite would carry every text through its sorter. */
const inStructureOrder = (rows: Row[]): Row[] =>
  rows.sort(
    (one, other) =>
      rank(one) - rank(other) ||
      Number(one.sort_order) - Number(other.sort_order) ||
      compareTexts(one.created_at, other.created_at),
  );

interface HeldList {
  database: Database;
  stamp: string;
  documents: DocumentRecord[];
}

/** The lists last read, by project: reading those of a large library takes longer than saving it. */
const heldLists = new WeakMap<WorkspaceDatabase, Map<string, HeldList>>();

/**
 * Every document of the project with its tags. A document that did not change is the same object as in the list
 * before, so that its text need not be sent again.
 */
export function getDocuments(ws: WorkspaceDatabase, projectId: string): DocumentRecord[] {
  const { database } = ws;
  const { stamp, inTransaction } = database;
  const lists = heldLists.get(ws) ?? new Map<string, HeldList>();
  heldLists.set(ws, lists);
  const held = lists.get(projectId);
  if (held?.database === database && held.stamp === stamp && !inTransaction) return [...held.documents];

  const find = documentIndex(held?.documents ?? []);
  const rows = held?.database === database ? readRowsAgain(ws, projectId, find) : readRows(ws, projectId);
  const documents = asListed(ws, projectId, inStructureOrder(rows)).map((document) => {
    const old = find(document.id);
    return isDeepStrictEqual(old, document) ? (old as DocumentRecord) : document;
  });
  // What a transaction changed may yet be undone, and the stamp would not tell.
  if (!inTransaction) lists.set(projectId, { database, stamp, documents });
  return [...documents];
}

/** Reads the list before it is asked for, in steps between which others are answered. */
export async function readDocumentsAhead(ws: WorkspaceDatabase, projectId: string): Promise<void> {
  const { database } = ws;
  const { stamp } = database; // a change from here on makes `getDocuments` read again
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
  heldLists.set(ws, new Map([[projectId, { database, stamp, documents }]]));
}

const readRows = (ws: WorkspaceDatabase, projectId: string): Row[] =>
  ws.database.rows('SELECT * FROM documents WHERE project_id = :projectId', { ':projectId': projectId });

const OUTLINE = Object.keys(TABLES.documents ?? {}).filter((column) => column !== 'content');

/** The texts are most of a library. Whoever changes one renews `updated_at`: the others are taken from the list before. */
function readRowsAgain(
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

/** The project's documents in the same order, without their texts, tags and covers. */
export const getDocumentOutlines = (ws: WorkspaceDatabase, projectId: string): DocumentOutline[] =>
  inStructureOrder(
    ws.database.rows(`SELECT ${OUTLINE.join(', ')} FROM documents WHERE project_id = :projectId`, {
      ':projectId': projectId,
    }),
  ).map(mapDocument);

/** Some documents as their project's list holds them, without reading the others. */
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

/** What a change of one document answers. */
export function withProjectList(ws: WorkspaceDatabase, id: string): DocumentAnswer {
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

/** What tells where a document stands, read without its text. */
export type Place = PlacedDocument & Pick<DocumentRecord, 'sortOrder' | 'createdAt'>;

const PLACE = 'SELECT id, project_id, parent_id, type, sort_order, created_at FROM documents';

/** The places of a project's documents, in the order of their list. */
export const getPlaces = (ws: WorkspaceDatabase, projectId: string): Place[] =>
  inStructureOrder(
    ws.database.rows(`${PLACE} WHERE project_id = :projectId`, { ':projectId': projectId }),
  ).map(mapDocument);

export function findPlace(ws: WorkspaceDatabase, id: string): Place | undefined {
  const row = ws.database.first(`${PLACE} WHERE id = :id`, { ':id': id });
  return row ? mapDocument(row) : undefined;
}

export function requirePlace(ws: WorkspaceDatabase, id: string): Place {
  const place = findPlace(ws, id);
  if (!place) throw new Error(`Document not found: ${id}`);
  return place;
}

/** The place after the last document under the same parent. */
export const getNextSortOrder = (ws: WorkspaceDatabase, projectId: string, parentId: string | null): number =>
  ws.database.number(
    'SELECT max(sort_order) + 1 FROM documents WHERE project_id = :projectId AND parent_id = :parentId',
    { ':projectId': projectId, ':parentId': parentId },
  );

/** The id of the book that holds the document, read from the database step by step. */
export const resolveManuscriptIdForDocument = (
  ws: WorkspaceDatabase,
  document: PlacedDocument,
): string | null =>
  findBook<PlacedDocument>(document, (id) => findPlace(ws, id), { sameProject: false })?.id ?? null;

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
