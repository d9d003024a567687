import type { Editor } from '@tiptap/core';
import type { DocumentRecord } from '../../../shared/records';
import type { SaveSession } from '../saving/saveSession';
import type { CommentSubmission } from './CommentSelectionToolbar';
import { anchorComment, followPendingRange } from './commentPlugin';
import type { CommentRecords } from './commentRecords';

interface CommentedDocument {
  editor: Editor;
  saving: SaveSession;
  records: CommentRecords;
  document: DocumentRecord;
}

/**
 * Creates a comment and marks its passage, wherever it has moved meanwhile. If the passage is gone, deletes the comment
 * and throws. No save may run in between: without the mark in the text, it would delete the comment.
 */
export async function createComment(
  { editor, saving, records, document }: CommentedDocument,
  { body, excerpt }: CommentSubmission,
): Promise<string> {
  const { comments } = window.lorewick;
  const passage = followPendingRange(editor);
  const commentId = await saving.runExclusive(async () => {
    const { id: documentId, projectId } = document;
    const comment = await comments.create({ projectId, documentId, body, excerpt });
    records.add(comment);
    const isOpen = !editor.isDestroyed && saving.document?.id === documentId;
    const range = isOpen ? passage() : undefined;
    if (range && anchorComment(editor, range, comment.id)) return comment.id;
    records.forget(comment.id);
    // If this fails, the next save deletes the comment, because the text has no mark for it.
    await comments.delete({ commentId: comment.id }).catch(() => {});
    throw new Error('The passage takes no comment.');
  });
  void saving.flush();
  return commentId;
}
