import { useEffect, useLayoutEffect, useRef } from 'react';
import { useTranslation } from '../../i18n';
import { choose } from '../../session/navigation/lastChoice';
import { useToast } from '../../ui/toasts';
import type { ToolProperties } from '../panel/tools';
import { scrollEditorToComment } from './anchors';
import { CommentSelectionToolbar, type CommentSubmission } from './CommentSelectionToolbar';
import { commentPluginKey, createCommentPlugin, highlightComment, removeComments } from './commentPlugin';
import { commentRecords } from './commentRecords';
import { createComment } from './createComment';

/** Comments on the open document: makes them, keeps their places and records together, and leads to them. */
export function EditorComments({ editor, text, saving, document, panel }: ToolProperties) {
  const t = useTranslation();
  const { showToast } = useToast();
  const records = commentRecords(saving);
  const { focusedCommentId, commentFocusNonce, pendingCommentRemovalId, commentsRefreshKey } = panel;
  const latest = useRef(panel);
  const showFailure = () => showToast(t('editor.comments.saveFailed'), 'error');

  useEffect(() => {
    latest.current = panel;
    records.listeners = { onChanged: panel.onCommentsRefresh, onFailed: showFailure };
  });

  // Set by a comment chosen in the text: the author is there already, and the caret stays where it was put.
  const isThere = useRef(false);
  const activate = (commentId: string) => {
    isThere.current = true;
    latest.current.onCommentActivated(commentId);
  };

  useLayoutEffect(() => records.open(document), [records, document.id]);
  useEffect(() => {
    // Unread comments are only missing when their place was deleted and comes back; the rail says what went wrong.
    records.read(document.id).catch(() => {});
  }, [records, document.id, commentsRefreshKey]);

  useEffect(() => {
    text.isOwnComment = (id) => records.comesWith(id, document);
  }, [records, text, document]);

  useEffect(() => {
    editor.registerPlugin(createCommentPlugin({ onActivate: activate, isDeleted: records.isDeleted }));
    return () => void editor.unregisterPlugin(commentPluginKey);
  }, [editor, records]);

  useEffect(() => {
    highlightComment(editor, focusedCommentId);
    if (focusedCommentId && commentFocusNonce > 0 && !isThere.current)
      scrollEditorToComment(editor, focusedCommentId);
    isThere.current = false;
  }, [editor, focusedCommentId, commentFocusNonce]);

  useEffect(() => {
    if (!pendingCommentRemovalId) return;
    records.forget(pendingCommentRemovalId);
    editor.view.dispatch(removeComments(editor.state.tr, (id) => id === pendingCommentRemovalId));
    latest.current.onPendingCommentRemovalHandled();
  }, [editor, records, pendingCommentRemovalId]);

  async function submit(submission: CommentSubmission) {
    const choice = choose();
    try {
      const commentId = await createComment({ editor, saving, records, document }, submission);
      panel.onCommentsRefresh();
      showToast(t('editor.comments.added'), 'success');
      const isAwaited = choice.isLast();
      if (isAwaited) activate(commentId);
      return isAwaited;
    } catch (error) {
      showFailure();
      throw error; // the composer keeps the words
    }
  }

  return (
    <CommentSelectionToolbar
      editor={editor}
      documentId={document.id}
      openComposer={panel.commentComposerOpen}
      onOpenComposerChange={panel.onCommentComposerOpenChange}
      onActivateExistingComment={(commentId) => {
        if (panel.commentComposerOpen) showToast(t('editor.comments.imageAlreadyCommented'));
        activate(commentId);
      }}
      onSubmit={submit}
    />
  );
}
