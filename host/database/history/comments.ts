import { randomUUID } from 'node:crypto';
import type { DocumentCommentRecord } from '../../../shared/records';
import { extractCommentIdsFromHtml } from '../../../shared/text/comments';
import { findDocumentNode } from '../documents/read';
import { mapDocumentComment } from '../rows/mappers';
import type { WorkspaceDatabase } from '../workspaceDatabase';

/** Deletes the comments of a document that its text no longer refers to. */
export function syncDocumentComments(ws: WorkspaceDatabase, documentId: string, content: string): void {
  const shown = extractCommentIdsFromHtml(content);
  ws.database.run(
    `DELETE FROM document_comments WHERE document_id = :documentId
       AND id NOT IN (SELECT value FROM json_each(:shown))`,
    { ':documentId': documentId, ':shown': JSON.stringify(shown) },
  );
}

const listDocumentComments = (ws: WorkspaceDatabase, documentId: string): DocumentCommentRecord[] =>
  ws.database
    .rows('SELECT * FROM document_comments WHERE document_id = :id ORDER BY created_at DESC, rowid DESC', {
      ':id': documentId,
    })
    .map(mapDocumentComment);

/** Counts the comments on a book with its parts, sections, chapters and scenes, but not those on notes. */
const countBookComments = (ws: WorkspaceDatabase, projectId: string, manuscriptId: string): number =>
  ws.database.number(
    `WITH RECURSIVE book(id) AS (
       SELECT id FROM documents WHERE id = :book AND project_id = :project AND type = 'manuscript'
       UNION
       SELECT d.id FROM documents d JOIN book ON d.parent_id = book.id
       WHERE d.project_id = :project AND d.type IN ('part', 'section', 'chapter', 'scene'))
     SELECT count(*) FROM document_comments WHERE project_id = :project AND document_id IN book`,
    { ':project': projectId, ':book': manuscriptId },
  );

function findComment(ws: WorkspaceDatabase, id: string): DocumentCommentRecord | null {
  const row = ws.database.first('SELECT * FROM document_comments WHERE id = :id', { ':id': id });
  return row && mapDocumentComment(row);
}

function getDocumentCommentById(ws: WorkspaceDatabase, id: string): DocumentCommentRecord {
  const comment = findComment(ws, id);
  if (!comment) throw new Error(`Comment not found: ${id}`);
  return comment;
}

async function insertComment(
  ws: WorkspaceDatabase,
  comment: DocumentCommentRecord,
): Promise<DocumentCommentRecord> {
  ws.database.run(
    `INSERT INTO document_comments (id, project_id, document_id, body, excerpt, created_at, updated_at)
     VALUES (:id, :projectId, :documentId, :body, :excerpt, :createdAt, :updatedAt)`,
    {
      ':id': comment.id,
      ':projectId': comment.projectId,
      ':documentId': comment.documentId,
      ':body': comment.body,
      ':excerpt': comment.excerpt,
      ':createdAt': comment.createdAt,
      ':updatedAt': comment.updatedAt,
    },
  );
  await ws.persist();
  return getDocumentCommentById(ws, comment.id);
}

async function createDocumentComment(
  ws: WorkspaceDatabase,
  input: Pick<DocumentCommentRecord, 'projectId' | 'documentId' | 'body' | 'excerpt'>,
): Promise<DocumentCommentRecord> {
  const now = new Date().toISOString();
  return insertComment(ws, {
    ...input,
    id: randomUUID(),
    body: input.body.trim(),
    excerpt: input.excerpt.trim(),
    createdAt: now,
    updatedAt: now,
  });
}

async function updateDocumentComment(
  ws: WorkspaceDatabase,
  { commentId, body }: { commentId: string; body: string },
): Promise<DocumentCommentRecord> {
  const { id } = getDocumentCommentById(ws, commentId);
  ws.database.run('UPDATE document_comments SET body = :body, updated_at = :now WHERE id = :id', {
    ':id': id,
    ':body': body.trim(),
    ':now': new Date().toISOString(),
  });
  await ws.persist();
  return getDocumentCommentById(ws, id);
}

async function deleteDocumentComment(
  ws: WorkspaceDatabase,
  { commentId }: { commentId: string },
): Promise<void> {
  ws.database.run('DELETE FROM document_comments WHERE id = :id', { ':id': commentId });
  await ws.persist();
}

/** For undo in the editor: it restores a commented passage, but a save may have deleted the comment meanwhile. */
async function restoreDocumentComment(
  ws: WorkspaceDatabase,
  comment: DocumentCommentRecord,
): Promise<DocumentCommentRecord> {
  if (findDocumentNode(ws, comment.documentId)?.projectId !== comment.projectId) {
    throw new Error('Comment document was not found in this project.');
  }
  const stored = findComment(ws, comment.id);
  if (!stored) return insertComment(ws, comment);
  if (stored.documentId !== comment.documentId) throw new Error('Comment ID belongs to another document.');
  return stored;
}

export const commentOperations = {
  coordinated: {
    createDocumentComment,
    updateDocumentComment,
    deleteDocumentComment,
    restoreDocumentComment,
  },
  direct: { listDocumentComments, countBookComments, getDocumentCommentById },
};
