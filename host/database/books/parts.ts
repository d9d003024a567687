import { partDescriptionToHtml, serializePartSettings } from '../../../shared/books/bookStructure';
import type { DocumentResult } from '../../../shared/records';
import { getDocumentById, requireDocumentNode, withProjectList } from '../documents/read';
import type { WorkspaceDatabase } from '../workspaceDatabase';

interface PartDetails {
  projectId: string;
  manuscriptId: string;
  partId: string;
  label: string;
  title: string;
  /** Plain text. Without it, the stored description stays. */
  description?: string;
  includeDescription: boolean;
}

async function savePartDetails(ws: WorkspaceDatabase, input: PartDetails): Promise<DocumentResult> {
  const { projectId, description, includeDescription } = input;
  const book = requireDocumentNode(ws, input.manuscriptId);
  const part = getDocumentById(ws, input.partId);
  const belongs =
    book.type === 'manuscript' &&
    part.type === 'part' &&
    part.parentId === book.id &&
    [book, part].every((document) => document.projectId === projectId);
  if (!belongs) throw new Error('This Part does not belong to the selected Book.');
  const label = input.label.trim();
  const title = input.title.trim();
  const isValid =
    label.length > 0 &&
    label.length <= 300 &&
    title.length <= 300 &&
    (description?.length ?? 0) <= 100_000 &&
    typeof includeDescription === 'boolean';
  if (!isValid) throw new Error('Check the Part details and try again.');
  ws.database.run(
    `UPDATE documents SET title = :label, subtitle = :title, content = :content, layout_settings = :settings,
       updated_at = :now WHERE id = :id`,
    {
      ':id': part.id,
      ':label': label,
      ':title': title || null,
      ':content': description === undefined ? part.content : partDescriptionToHtml(description),
      ':settings': serializePartSettings(part.layoutSettings, includeDescription),
      ':now': new Date().toISOString(),
    },
  );
  await ws.persist();
  return withProjectList(ws, part.id);
}

export const partOperations = { coordinated: { savePartDetails }, direct: {} };
