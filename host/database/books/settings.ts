import { getBookCoverMediaIds, parseSettings } from '../../../shared/books/bookStructure';
import { parseManuscriptKind } from '../../../shared/books/manuscriptKinds';
import type { DocumentRecord, DocumentResult } from '../../../shared/records';
import { parseManuscriptStatus } from '../../../shared/records/enumerations';
import { getDocumentById, getDocuments } from '../documents/read';
import { saveColumn } from '../documents/save';
import type { WorkspaceDatabase } from '../workspaceDatabase';

export function requireBook(ws: WorkspaceDatabase, id: string, refusal: string): DocumentRecord {
  const book = getDocumentById(ws, id);
  if (book.type !== 'manuscript') throw new Error(refusal);
  return book;
}

async function setManuscriptStatus(
  ws: WorkspaceDatabase,
  { manuscriptId, manuscriptStatus }: { manuscriptId: string; manuscriptStatus: string },
): Promise<DocumentResult> {
  const { id } = requireBook(ws, manuscriptId, 'Status can only be set on books.');
  return saveColumn(ws, id, 'manuscript_status', parseManuscriptStatus(manuscriptStatus));
}

async function setManuscriptKind(
  ws: WorkspaceDatabase,
  { manuscriptId, manuscriptKind }: { manuscriptId: string; manuscriptKind: string },
): Promise<DocumentResult> {
  const { id } = requireBook(ws, manuscriptId, 'Book type can only be set on books.');
  const kind = parseManuscriptKind(manuscriptKind);
  if (!kind) throw new Error('Invalid book type.');
  return saveColumn(ws, id, 'manuscript_kind', kind);
}

/** Changes layout settings. Spine and back cover are stored in the same object, and stay as they are. */
async function setManuscriptLayoutSettings(
  ws: WorkspaceDatabase,
  { manuscriptId, layoutSettings }: { manuscriptId: string; layoutSettings: string },
): Promise<DocumentResult> {
  const book = requireBook(ws, manuscriptId, 'Layout settings can only be set on books.');
  const settings = {
    ...parseSettings(book.layoutSettings),
    ...parseSettings(layoutSettings),
    bookCovers: getBookCoverMediaIds(book.layoutSettings),
  };
  return saveColumn(ws, book.id, 'layout_settings', JSON.stringify(settings));
}

/** Sets the paragraph style of a book's chapters, sections and articles, and of the chapters in its parts. */
async function setManuscriptParagraphStyle(
  ws: WorkspaceDatabase,
  input: { projectId: string; manuscriptId: string; paragraphStyle: string },
): Promise<DocumentRecord[]> {
  const { id } = requireBook(ws, input.manuscriptId, 'Paragraph style can only be applied to a book.');
  ws.database.run(
    `UPDATE documents SET paragraph_style = :style, updated_at = :now
     WHERE project_id = :projectId AND (
       (parent_id = :book AND type IN ('chapter', 'section', 'article')) OR (type = 'chapter' AND parent_id IN (
         SELECT id FROM documents WHERE parent_id = :book AND project_id = :projectId AND type = 'part')))`,
    {
      ':projectId': input.projectId,
      ':book': id,
      ':style': input.paragraphStyle,
      ':now': new Date().toISOString(),
    },
  );
  await ws.persist();
  return getDocuments(ws, input.projectId);
}

export const bookSettings = {
  coordinated: {
    setManuscriptStatus,
    setManuscriptKind,
    setManuscriptLayoutSettings,
    setManuscriptParagraphStyle,
  },
  direct: {},
};
