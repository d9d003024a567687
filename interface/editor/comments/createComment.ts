import type { Editor } from '@tiptap/core';
import type { DocumentRecord } from '../../../shared/records';
import type { SaveSession } from '../saving/saveSession';
import type { CommentSubmission } from './CommentSelectionToolbar';
import { anchorComment, getHeldRange } from './commentPlugin';
import type { CommentRecords } from './commentRecords';

interface CommentedDocument {
  editor: Editor;
  saving: SaveSession;
  records: CommentRecords;
  document: DocumentRecord;
}

/**
 * Stores a comment and gives it its place, where the held passage stands by then. Answers its id; rejects, and leaves
 * nothing behind, when it has no place. Between two saves, because one without the place would delete the comment.
 */
export async function createComment(
  { editor, saving, records, document }: CommentedDocument,
  { body, excerpt }: CommentSubmission,
): Promise<string> {
  const { comments } = window.lorewick;
  const commentId = await saving.inTurn(async () => {
    const { id: documentId, projectId } = document;
    const comment = await comments.create({ projectId, documentId, body, excerpt });
    records.add(comment);
    const isOpen = !editor.isDestroyed && saving.document?.id === documentId;
    const range = isOpen ? getHeldRange(editor) : null;
    if (range && anchorComment(editor, range, comment.id)) return comment.id;
    records.forget(comment.id);
    // Should it fail, the next save finds no place for the comment and deletes it.
    await comments.delete({ commentId: comment.id }).catch(() => {});
    throw new Error('The passage takes no comment.');
  });
  void saving.flush();
  return commentId;
}
