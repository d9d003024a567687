import { getBookCoverMediaIds } from '../../../shared/bookStructure';
import { findBook, type PlacedDocument } from '../../../shared/documentBooks';
import type { DocumentRecord } from '../../../shared/records';
import { TagStore } from '../../storybible/tags/store';
import { getMediaAsset } from '../media/assets';
import { mapDocument } from '../rows/mappers';
import type { WorkspaceDatabase } from '../workspaceDatabase';

const RANKED_TYPES = ['manuscript', 'part', 'section', 'chapter', 'scene'];
const TYPE_RANK = `CASE type ${RANKED_TYPES.map((type, rank) => `WHEN '${type}' THEN ${rank}`).join(' ')} ELSE 9 END`;

/** Every document of the project, books first, with its tags. */
export function getDocuments(ws: WorkspaceDatabase, projectId: string): DocumentRecord[] {
  const rows = ws.database.rows(
    `SELECT * FROM documents WHERE project_id = :projectId ORDER BY ${TYPE_RANK}, sort_order, created_at`,
    { ':projectId': projectId },
  );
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

export const getDocumentsForDocument = (ws: WorkspaceDatabase, id: string): DocumentRecord[] =>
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

/** The place after the last document under the same parent. */
export const getNextSortOrder = (ws: WorkspaceDatabase, projectId: string, parentId: string | null): number =>
  ws.database.number(
    'SELECT max(sort_order) + 1 FROM documents WHERE project_id = :projectId AND parent_id = :parentId',
    { ':projectId': projectId, ':parentId': parentId },
  );

/** The id of the book that holds the document, read from the database step by step. */
export function resolveManuscriptIdForDocument(
  ws: WorkspaceDatabase,
  document: PlacedDocument,
): string | null {
  const find = (id: string) => {
    const row = ws.database.first('SELECT id, project_id, parent_id, type FROM documents WHERE id = :id', {
      ':id': id,
    });
    return row ? mapDocument(row) : undefined;
  };
  return findBook<PlacedDocument>(document, find, { sameProject: false })?.id ?? null;
}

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
