import { randomUUID } from 'node:crypto';
import type { ActivityKind, DocumentRecord } from '../../../shared/records';
import type { WorkspaceDatabase } from '../workspaceDatabase';

/** Notes what happened to a document; before the persist, so that both are stored together. */
export function logDocumentActivity(
  ws: WorkspaceDatabase,
  kind: ActivityKind,
  document: DocumentRecord,
  restorePayload: string | null = null,
): void {
  ws.database.run(
    `INSERT INTO activity_events (id, project_id, kind, document_id, document_title, document_type, parent_id,
       word_count, restore_payload, restored_at, created_at)
     VALUES (:id, :projectId, :kind, :documentId, :title, :type, :parentId, :words, :payload, NULL, :now)`,
    {
      ':id': randomUUID(),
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
