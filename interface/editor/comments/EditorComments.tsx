import { useEffect, useLayoutEffect, useRef } from 'react';
import { useTranslation } from '../../i18n';
import { choose } from '../../session/navigation/lastChoice';
import { useToast } from '../../ui/toasts';
import type { ToolProperties } from '../panel/tools';
import { commentIdsInDocument, scrollEditorToComment } from './anchors';
import { CommentSelectionToolbar, type CommentSubmission } from './CommentSelectionToolbar';
import { commentPluginKey, createCommentPlugin, highlightComment, removeComments } from './commentPlugin';
import { commentRecords } from './commentRecords';
import { createComment } from './createComment';

/** Comments on the open document: creates them, keeps marks and records in sync, and scrolls to the focused one. */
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

  // Set when a comment is activated in the text: its passage is in view, so neither page nor caret may move.
  const isInView = useRef(false);
  const activate = (commentId: string) => {
    isInView.current = true;
    latest.current.onCommentActivated(commentId);
  };

  useLayoutEffect(() => records.open(document), [records, document.id]);
  useEffect(() => {
    // Failures are ignored: these records only serve to keep comments when text is pasted or restored by undo.
    records.read(document.id).catch(() => {});
  }, [records, document.id, commentsRefreshKey]);

  useEffect(() => {
    text.isOwnComment = (id) => records.comesWith(id, document);
  }, [records, text, document]);

  useEffect(() => {
    // Undo doesn't bring a comment back whose passage was moved to another chapter, unless it is gone there too.
    const isDeleted = (id: string) => records.isDeleted(id) || !text.isOwnComment(id);
    editor.registerPlugin(createCommentPlugin({ onActivate: activate, isDeleted }));
    return () => void editor.unregisterPlugin(commentPluginKey);
  }, [editor, text, records]);

  useEffect(() => {
    highlightComment(editor, focusedCommentId);
    if (focusedCommentId && commentFocusNonce > 0 && !isInView.current)
      scrollEditorToComment(editor, focusedCommentId);
    isInView.current = false;
  }, [editor, focusedCommentId, commentFocusNonce]);

  useEffect(() => {
    if (!pendingCommentRemovalId) return;
    records.forget(pendingCommentRemovalId);
    // The deletion took long, and the author has gone on: the mark is removed when its text opens again.
    if (!commentIdsInDocument(editor.state.doc).has(pendingCommentRemovalId)) return;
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
      throw error; // the rejection keeps the form for the new comment open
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
