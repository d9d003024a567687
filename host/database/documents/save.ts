import type { DocumentRecord, DocumentResult, DocumentSaveInput } from '../../../shared/records';
import type { Value } from '../engine';
import { logDocumentActivity } from '../history/activity';
import { syncDocumentComments } from '../history/comments';
import { insertDocumentRevision } from '../history/revisions';
import { TagStore } from '../tags/store';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { requireNoteParent } from './create';
import { getDocumentById, requireDocumentNode, withProjectList } from './read';

const UNTITLED: Partial<Record<DocumentRecord['type'], string>> = {
  note: 'Untitled Note',
  research: 'Untitled Research',
  chapter: 'Untitled Chapter',
};

/** Saves a document of the editor. Returns only this document, so that a large project doesn't slow down saving. */
async function saveDocument(
  ws: WorkspaceDatabase,
  input: DocumentSaveInput,
): Promise<{ document: DocumentRecord }> {
  const stored = getDocumentById(ws, input.id);
  const { id, projectId } = stored;
  const next = merge(stored, input);
  if (next.content !== stored.content) insertDocumentRevision(ws, stored);
  writeSaved(ws, next);
  syncDocumentComments(ws, id, next.content);
  if (input.tagEdit) new TagStore(ws).applyAssignmentEdit(input.tagEdit, 'document', id, projectId);
  const document = getDocumentById(ws, id);
  logDocumentActivity(ws, 'edited', document);
  await ws.persist();
  return { document };
}

/** Applies the input to the stored document. Missing fields keep their values, and null clears optional ones. */
function merge(stored: DocumentRecord, input: DocumentSaveInput): DocumentRecord {
  const given = Object.entries(input).filter(([, value]) => value !== undefined);
  const next: DocumentRecord = { ...stored, ...Object.fromEntries(given) };
  return {
    ...next,
    title: next.title?.trim() || (UNTITLED[stored.type] ?? 'Untitled'),
    content: next.content ?? stored.content,
    status: next.status ?? stored.status,
    subtitle: input.subtitle === undefined ? stored.subtitle : input.subtitle?.trim() || null,
  };
}

const writeSaved = (ws: WorkspaceDatabase, document: DocumentRecord): void =>
  ws.database.run(
    `UPDATE documents SET title = :title, content = :content, word_count = :words, status = :status,
       scene_type = :sceneType, paragraph_style = :paragraphStyle, subtitle = :subtitle,
       publication_target = :target, manuscript_kind = :kind, source_url = :sourceUrl, updated_at = :now
     WHERE id = :id`,
    {
      ':id': document.id,
      ':title': document.title,
      ':content': document.content,
      ':words': document.wordCount,
      ':status': document.status,
      ':sceneType': document.sceneType,
      ':paragraphStyle': document.paragraphStyle,
      ':subtitle': document.subtitle,
      ':target': document.publicationTarget,
      ':kind': document.manuscriptKind,
      ':sourceUrl': document.sourceUrl,
      ':now': new Date().toISOString(),
    },
  );

/** Changes one column of a document, and returns the document with its project's list. */
export async function saveColumn(
  ws: WorkspaceDatabase,
  id: string,
  column: string,
  value: Value,
): Promise<DocumentResult> {
  ws.database.run(`UPDATE documents SET ${column} = :value, updated_at = :now WHERE id = :id`, {
    ':id': id,
    ':value': value,
    ':now': new Date().toISOString(),
  });
  await ws.persist();
  return withProjectList(ws, id);
}

async function setWordGoal(
  ws: WorkspaceDatabase,
  { documentId, wordGoal }: { documentId: string; wordGoal: number | null },
): Promise<DocumentResult> {
  const { id } = requireDocumentNode(ws, documentId);
  return saveColumn(ws, id, 'word_goal', wordGoal && wordGoal > 0 ? Math.round(wordGoal) : null);
}

/** Doesn't change `updated_at`, so that the note keeps its position in lists that are sorted by it. */
async function setNoteColor(
  ws: WorkspaceDatabase,
  { documentId, colorId = null }: { documentId: string; colorId?: string | null },
): Promise<DocumentResult> {
  const { id, type } = requireDocumentNode(ws, documentId);
  if (type !== 'note') throw new Error('Only notes support custom colors.');
  ws.database.run('UPDATE documents SET note_color = :color WHERE id = :id', {
    ':id': id,
    ':color': colorId,
  });
  await ws.persist();
  return withProjectList(ws, id);
}

async function updateNoteMetadata(
  ws: WorkspaceDatabase,
  input: { documentId: string; parentId?: string | null; tags?: string | null },
): Promise<DocumentResult> {
  const note = getDocumentById(ws, input.documentId);
  if (note.type !== 'note') throw new Error('Only notes support metadata updates.');
  const parentId = (input.parentId === undefined ? note.parentId : input.parentId) || null;
  if (parentId) requireNoteParent(ws, note.projectId, parentId);
  ws.database.run(
    'UPDATE documents SET parent_id = :parentId, tags = :tags, updated_at = :now WHERE id = :id',
    {
      ':id': note.id,
      ':parentId': parentId,
      ':tags': input.tags === undefined ? note.tags : input.tags?.trim() || null,
      ':now': new Date().toISOString(),
    },
  );
  await ws.persist();
  return withProjectList(ws, note.id);
}

export const documentSaves = {
  coordinated: { saveDocument, setWordGoal, setNoteColor, updateNoteMetadata },
  direct: {},
};
