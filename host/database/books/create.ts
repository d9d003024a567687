import { randomUUID } from 'node:crypto';
import type { DocumentAnswer, DocumentRecord } from '../../../shared/records';
import { parseManuscriptStatus } from '../../../shared/records/enumerations';
import { getDocumentById, getDocuments } from '../documents/read';
import { logDocumentActivity } from '../history/activity';
import { ensureManuscriptCoverStored } from '../media/bookCovers';
import type { WorkspaceDatabase } from '../workspaceDatabase';

export interface ManuscriptInput {
  projectId: string;
  title?: string;
  subtitle?: string | null;
  manuscriptKind?: string | null;
  manuscriptStatus?: string | null;
  coverImagePath?: string | null;
}

/** Writes the book without persisting it. */
export async function writeManuscript(
  ws: WorkspaceDatabase,
  input: ManuscriptInput,
): Promise<DocumentRecord> {
  const { projectId, coverImagePath } = input;
  const id = randomUUID();
  const title = input.title?.trim() || 'Untitled Manuscript';
  const cover = coverImagePath
    ? await ensureManuscriptCoverStored(ws, { id, projectId, title }, coverImagePath)
    : null;
  ws.database.run(
    `INSERT INTO documents (id, project_id, type, title, content, status, subtitle, manuscript_kind,
       manuscript_status, cover_image_path, created_at, updated_at)
     VALUES (:id, :projectId, 'manuscript', :title, '', 'draft', :subtitle, :kind, :status, :cover, :now, :now)`,
    {
      ':id': id,
      ':projectId': projectId,
      ':title': title,
      ':subtitle': input.subtitle?.trim() || null,
      ':kind': input.manuscriptKind ?? null,
      ':status': parseManuscriptStatus(input.manuscriptStatus),
      ':cover': cover,
      ':now': new Date().toISOString(),
    },
  );
  const book = getDocumentById(ws, id);
  logDocumentActivity(ws, 'created', book);
  return book;
}

async function createManuscript(ws: WorkspaceDatabase, input: ManuscriptInput): Promise<DocumentAnswer> {
  const document = await writeManuscript(ws, input);
  await ws.persist();
  return { document, documents: getDocuments(ws, input.projectId) };
}

export const bookCreation = {
  coordinated: { createManuscript },
  direct: {},
};
