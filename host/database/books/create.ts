import { randomUUID } from 'node:crypto';
import { getBookSectionDefaultContent, getBookSectionDefaultTitle } from '../../../shared/books/bookSections';
import { getNextBookPartTitle, serializePartSettings } from '../../../shared/books/bookStructure';
import type { DocumentRecord, DocumentResult } from '../../../shared/records';
import { parseManuscriptStatus } from '../../../shared/records/enumerations';
import { buildFullPageImageContent } from '../../../shared/text/authorImage';
import { writeNewDocument } from '../documents/create';
import type { NewDocument } from '../documents/insert';
import { getNextSortOrder, requireDocumentNode, withProjectList } from '../documents/read';
import { ensureManuscriptCoverStored } from '../media/bookCovers';
import { mapDocument } from '../rows/mappers';
import type { WorkspaceDatabase } from '../workspaceDatabase';

interface ManuscriptInput {
  projectId: string;
  title?: string;
  subtitle?: string | null;
  manuscriptKind?: string | null;
  manuscriptStatus?: string | null;
  coverImagePath?: string | null;
}

/** Creates a book. The caller has to call `persist`. */
export async function writeManuscript(
  ws: WorkspaceDatabase,
  input: ManuscriptInput,
): Promise<DocumentRecord> {
  const { projectId, coverImagePath } = input;
  const id = randomUUID();
  const title = input.title?.trim() || 'Untitled Manuscript';
  return writeNewDocument(ws, {
    id,
    projectId,
    type: 'manuscript',
    title,
    subtitle: input.subtitle?.trim() || null,
    manuscriptKind: input.manuscriptKind ?? null,
    manuscriptStatus: parseManuscriptStatus(input.manuscriptStatus),
    coverImagePath: coverImagePath
      ? await ensureManuscriptCoverStored(ws, { id, projectId, title }, coverImagePath)
      : null,
  });
}

async function createManuscript(ws: WorkspaceDatabase, input: ManuscriptInput): Promise<DocumentResult> {
  const { id } = await writeManuscript(ws, input);
  await ws.persist();
  return withProjectList(ws, id);
}

interface InBook {
  projectId: string;
  manuscriptId: string;
  title?: string | null;
}

/** Adds a document as the last one under its parent. */
async function append(
  ws: WorkspaceDatabase,
  document: NewDocument & { parentId: string },
): Promise<DocumentResult> {
  const { parentId, projectId } = document;
  // The parent may have been deleted meanwhile. The new document would then belong to no book.
  if (requireDocumentNode(ws, parentId).projectId !== projectId)
    throw new Error(`Document not found: ${parentId}`);
  const sortOrder = getNextSortOrder(ws, projectId, parentId);
  const { id } = writeNewDocument(ws, { ...document, sortOrder });
  await ws.persist();
  return withProjectList(ws, id);
}

const createChapter = (
  ws: WorkspaceDatabase,
  { projectId, manuscriptId, parentId, title }: InBook & { parentId?: string | null },
): Promise<DocumentResult> =>
  append(ws, {
    projectId,
    parentId: parentId ?? manuscriptId,
    type: 'chapter',
    title: title?.trim() || 'Untitled Chapter',
  });

const createBookPart = (
  ws: WorkspaceDatabase,
  { projectId, manuscriptId, title }: InBook,
): Promise<DocumentResult> =>
  append(ws, {
    projectId,
    parentId: manuscriptId,
    type: 'part',
    title: title?.trim() || getNextBookPartTitle(manuscriptId, getParts(ws, projectId, manuscriptId)),
    layoutSettings: serializePartSettings(null, true),
  });

const getParts = (ws: WorkspaceDatabase, projectId: string, manuscriptId: string): DocumentRecord[] =>
  ws.database
    .rows(
      `SELECT parent_id, type, title FROM documents
       WHERE parent_id = :book AND project_id = :projectId AND type = 'part'`,
      { ':book': manuscriptId, ':projectId': projectId },
    )
    .map(mapDocument);

const createBookSection = (
  ws: WorkspaceDatabase,
  {
    projectId,
    manuscriptId,
    sectionKind,
    title,
    content,
  }: InBook & { sectionKind: string; content?: string },
): Promise<DocumentResult> =>
  append(ws, {
    projectId,
    parentId: manuscriptId,
    type: 'section',
    title: title?.trim() || getBookSectionDefaultTitle(sectionKind),
    content: content ?? getBookSectionDefaultContent(sectionKind),
    status: 'final',
    sectionKind,
  });

interface FullPageImage {
  imagePath: string;
  altText: string;
  printExtent: string;
  verticalAlign: string;
}

const createBookFullPageImage = (
  ws: WorkspaceDatabase,
  { projectId, manuscriptId, imagePath, title, ...page }: InBook & FullPageImage,
): Promise<DocumentResult> => {
  const { printExtent, verticalAlign } = page;
  const settings = { altText: page.altText.trim(), printExtent, verticalAlign };
  return append(ws, {
    projectId,
    parentId: manuscriptId,
    type: 'section',
    title: title?.trim() || 'Full Page Image',
    content: buildFullPageImageContent(imagePath, settings),
    status: 'final',
    sectionKind: 'full_page_image',
    coverImagePath: imagePath,
    layoutSettings: JSON.stringify(settings),
  });
};

export const bookCreation = {
  coordinated: {
    createManuscript,
    createChapter,
    createBookPart,
    createBookSection,
    createBookFullPageImage,
  },
  direct: {},
};
