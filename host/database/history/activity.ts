import { randomUUID } from 'node:crypto';
import type {
  ActivityKind,
  ActivityRecord,
  ActivityRestoreResult,
  DocumentRecord,
} from '../../../shared/records';
import { insertDocument, type NewDocument } from '../documents/insert';
import { findDocumentNode, getDocuments } from '../documents/read';
import { type DeletedImage, restoreUses } from '../media/uses';
import { mapActivity } from '../rows/mappers';
import { MAX_ACTIVITY_LIST_LIMIT, normalizePaginationLimit } from '../rows/pagination';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { type DeletedRows, restoreRows } from './deletedRows';

/** What the log entry of a deletion stores for undoing it. Entries of earlier versions only have the document. */
export interface Deletion extends DocumentRecord {
  rows?: DeletedRows;
  /** For a part: the ids of its chapters, which moved up into the book. */
  chapterIds?: string[];
  /** The ids of the log entries of everything that was deleted together with the document. */
  entryIds?: string[];
  /** Set if the entry is for a deleted image instead of a document. */
  image?: DeletedImage;
}

type Logged = Pick<DocumentRecord, 'id' | 'projectId' | 'title' | 'parentId'> & {
  type: string | null;
  wordCount: number | null;
};

/**
 * Adds an entry to the activity log. Call this before persisting, so that change and entry are saved together.
 * Consecutive edits of one document share an entry, because the editor saves at every pause in the typing.
 */
export function logDocumentActivity(
  ws: WorkspaceDatabase,
  kind: ActivityKind,
  document: Logged,
  restorePayload: string | null = null,
  id: string = randomUUID(),
): void {
  if (kind === 'edited' && renewLastEdit(ws, document)) return;
  ws.database.run(
    `INSERT INTO activity_events (id, project_id, kind, document_id, document_title, document_type, parent_id,
       word_count, restore_payload, restored_at, created_at)
     VALUES (:id, :projectId, :kind, :documentId, :title, :type, :parentId, :words, :payload, NULL, :now)`,
    {
      ':id': id,
      ':projectId': document.projectId,
      ':kind': kind,
      ':documentId': document.id,
      ':title': document.title,
      ':type': document.type,
      ':parentId': document.parentId,
      ':words': document.wordCount,
      ':payload': restorePayload,
      ':now': new Date().toISOString(),
    },
  );
}

// The plus keeps SQLite from using the index on `project_id`, with which listing a long log takes longer.
const OF_PROJECT = '+project_id = :projectId';

/** If the project's last entry is an edit of the same document, updates that entry and returns true. */
function renewLastEdit(ws: WorkspaceDatabase, document: Logged): boolean {
  const last = ws.database.first(
    `SELECT id, kind, document_id AS documentId FROM activity_events
     WHERE ${OF_PROJECT} ORDER BY rowid DESC LIMIT 1`,
    { ':projectId': document.projectId },
  );
  if (last?.kind !== 'edited' || last.documentId !== document.id) return false;
  ws.database.run(
    `UPDATE activity_events SET document_title = :title, parent_id = :parentId, word_count = :words,
       created_at = :now WHERE id = :id`,
    {
      ':id': last.id ?? null,
      ':title': document.title,
      ':parentId': document.parentId,
      ':words': document.wordCount,
      ':now': new Date().toISOString(),
    },
  );
  return true;
}

/**
 * Lists the newest entries first. The `limit` doesn't count the entries of restorations, which are listed as well.
 * Deletions that can still be undone are all listed, however old they are.
 */
function listActivities(ws: WorkspaceDatabase, projectId: string, limit?: number): ActivityRecord[] {
  return ws.database
    .rows(
      `WITH newest AS (
         SELECT rowid FROM activity_events WHERE ${OF_PROJECT} AND kind <> 'restored'
         ORDER BY rowid DESC LIMIT :limit
       )
       SELECT id, project_id, kind, document_id, document_title, document_type, parent_id, word_count, restored_at,
         created_at, CASE WHEN restore_payload <> '' THEN '{}' END AS restore_payload
       FROM activity_events
       WHERE ${OF_PROJECT} AND (
         rowid >= (SELECT min(rowid) FROM newest)
         OR (kind = 'deleted' AND restored_at IS NULL AND restore_payload <> '')
       )
       ORDER BY rowid DESC`,
      {
        ':projectId': projectId,
        ':limit':
          limit === undefined
            ? -1
            : normalizePaginationLimit(limit, MAX_ACTIVITY_LIST_LIMIT, MAX_ACTIVITY_LIST_LIMIT),
      },
    )
    .map(mapActivity);
}

function getActivityById(ws: WorkspaceDatabase, id: string): ActivityRecord {
  const row = ws.database.first('SELECT * FROM activity_events WHERE id = :id', { ':id': id });
  if (!row) throw new Error(`Activity not found: ${id}`);
  return mapActivity(row);
}

/** Restores a deleted document or image under its old id, and with a book everything that was deleted with it. */
async function restoreActivity(
  ws: WorkspaceDatabase,
  { activityId, limit }: { activityId: string; limit?: number },
): Promise<ActivityRestoreResult> {
  const { projectId } = getActivityById(ws, activityId);
  const { entryIds = [], rows } = restoreEntry(ws, activityId);
  const others = ws.database.rows(
    `SELECT id, document_id FROM activity_events
     WHERE id IN (SELECT value FROM json_each(:ids)) AND restored_at IS NULL ORDER BY rowid DESC`,
    { ':ids': JSON.stringify(entryIds) },
  );
  const missing = others.filter(({ document_id }) => !findDocumentNode(ws, String(document_id)));
  const rowsOfOthers = missing.map(({ id }) => restoreEntry(ws, String(id)).rows);
  // Links are restored last, when the documents at both ends exist again.
  for (const deleted of [rows, ...rowsOfOthers]) restoreRows(ws.database, deleted ?? {});
  await ws.persist();
  return {
    activity: getActivityById(ws, activityId),
    activities: listActivities(ws, projectId, limit),
    documents: getDocuments(ws, projectId),
  };
}

function restoreEntry(ws: WorkspaceDatabase, activityId: string): Deletion {
  const { kind, restorePayload, restoredAt } = getActivityById(ws, activityId);
  if (kind !== 'deleted' || !restorePayload || restoredAt) {
    throw new Error('This activity cannot be restored.');
  }
  const deleted = JSON.parse(restorePayload) as NewDocument & Deletion;
  if (deleted.image) restoreUses(ws, deleted.image);
  else restoreDocument(ws, deleted);
  ws.database.run('UPDATE activity_events SET restored_at = :now WHERE id = :id', {
    ':id': activityId,
    ':now': new Date().toISOString(),
  });
  return deleted;
}

function restoreDocument(ws: WorkspaceDatabase, deleted: NewDocument & Deletion): void {
  if (findDocumentNode(ws, deleted.id)) throw new Error('This document already exists in your workspace.');
  const document = insertDocument(ws, { ...deleted, parentId: parentToReturnTo(ws, deleted) });
  if (deleted.chapterIds?.length) takeChaptersBack(ws, document, deleted.chapterIds);
  logDocumentActivity(ws, 'restored', document);
}

/**
 * Moves the chapters that still lie directly in the book into a restored part, at the position of the first one. Those
 * that were deleted there return into the part when they are restored.
 */
function takeChaptersBack(ws: WorkspaceDatabase, part: DocumentRecord, chapterIds: string[]): void {
  const chapters = 'parent_id = :book AND id IN (SELECT value FROM json_each(:ids))';
  const params = { ':book': part.parentId, ':ids': JSON.stringify(chapterIds), ':part': part.id };
  ws.database.run(
    `UPDATE documents SET sort_order =
       coalesce((SELECT min(sort_order) FROM documents WHERE ${chapters}), sort_order) WHERE id = :part`,
    params,
  );
  ws.database.run(`UPDATE documents SET parent_id = :part WHERE ${chapters}`, params);
  ws.database.run(
    `UPDATE activity_events SET restore_payload = json_set(restore_payload, '$.parentId', :part)
     WHERE kind = 'deleted' AND restored_at IS NULL AND parent_id = :book
       AND document_id IN (SELECT value FROM json_each(:ids)) AND json_valid(restore_payload)`,
    params,
  );
}

function parentToReturnTo(ws: WorkspaceDatabase, { type, parentId }: DocumentRecord): string | null {
  if (!parentId || findDocumentNode(ws, parentId)) return parentId;
  // If a note's chapter can't be restored any more, because the log was cleared, the note is restored without a parent.
  if (type === 'note' && !isRestorable(ws, parentId)) return null;
  const deletion = ws.database.first(
    `SELECT document_title AS title FROM activity_events WHERE document_id = :id ORDER BY rowid DESC LIMIT 1`,
    { ':id': parentId },
  );
  const name = deletion ? ` (${deletion.title})` : '';
  throw new Error(`Restore the parent book or collection before restoring this item.${name}`);
}

const isRestorable = (ws: WorkspaceDatabase, documentId: string): boolean =>
  ws.database.number(
    `SELECT count(*) FROM activity_events WHERE document_id = :id AND kind = 'deleted'
       AND restore_payload <> '' AND restored_at IS NULL`,
    { ':id': documentId },
  ) > 0;

/** Also removes the entries that deleted documents are restored from. */
async function clearActivityHistory(
  ws: WorkspaceDatabase,
  { projectId }: { projectId: string },
): Promise<ActivityRecord[]> {
  ws.database.run('DELETE FROM activity_events WHERE project_id = :id', { ':id': projectId });
  await ws.persist();
  return [];
}

export const activityOperations = {
  coordinated: { restoreActivity, clearActivityHistory },
  direct: { listActivities, getActivityById },
};
