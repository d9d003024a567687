import type { Editor } from '@tiptap/core';
import { closeHistory, isHistoryTransaction } from '@tiptap/pm/history';
import type { Node } from '@tiptap/pm/model';
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from '@tiptap/pm/state';
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view';
import type { TextRange } from '../document/rewrite';
import { commentAt, commentIdsInDocument, isAuthorImage, isImageRange, readCommentId } from './anchors';

interface CommentState {
  /** What is being commented on. It follows the text; a document loaded in between ends it. */
  held: TextRange | null;
  focusedId: string | null;
  highlights: DecorationSet;
}

interface CommentPluginOptions {
  onActivate(commentId: string): void;
  /** Whether the author has deleted the comment. */
  isDeleted(commentId: string): boolean;
}

export const commentPluginKey = new PluginKey<CommentState>('comments');

const change = ({ view }: Editor, state: Partial<Pick<CommentState, 'held' | 'focusedId'>>) =>
  view.dispatch(view.state.tr.setMeta(commentPluginKey, state));

/** Marks a passage as being commented on, and keeps it in sight while the words are typed elsewhere. */
export const holdRange = (editor: Editor, held: TextRange | null): void => change(editor, { held });
export const getHeldRange = (editor: Editor): TextRange | null =>
  commentPluginKey.getState(editor.state)?.held ?? null;

/** Lights the passage of the comment that the author looks at. */
export const highlightComment = (editor: Editor, focusedId: string | null): void =>
  change(editor, { focusedId });

function highlightsOf(doc: Node, { held, focusedId }: Pick<CommentState, 'held' | 'focusedId'>) {
  const highlights: Decoration[] = [];
  const highlight = (from: number, to: number) =>
    highlights.push(Decoration.inline(from, to, { class: 'editor-comment', 'data-focused': '' }));
  if (held) highlight(held.from, held.to);
  if (focusedId)
    doc.descendants((node, position) => {
      if (node.isText && readCommentId(node) === focusedId) highlight(position, position + node.nodeSize);
    });
  return DecorationSet.create(doc, highlights);
}

function follow(tr: Transaction, state: CommentState): CommentState {
  const changed: Partial<CommentState> | undefined = tr.getMeta(commentPluginKey);
  if (!changed && !tr.docChanged) return state;
  const held = state.held && {
    from: tr.mapping.map(state.held.from, 1),
    to: tr.mapping.map(state.held.to, -1),
  };
  const next = { ...state, held: held && held.from < held.to ? held : null, ...changed };
  return {
    ...next,
    highlights: changed ? highlightsOf(tr.doc, next) : state.highlights.map(tr.mapping, tr.doc),
  };
}

/** Takes a comment off the text and its images. No undo brings the place of a deleted comment back. */
export function removeComments(tr: Transaction, isGone: (commentId: string) => boolean): Transaction {
  tr.doc.descendants((node, position) => {
    const id = readCommentId(node);
    if (!id || !isGone(id)) return;
    if (isAuthorImage(node)) tr.setNodeAttribute(position, 'commentId', null);
    else tr.removeMark(position, position + node.nodeSize, node.type.schema.marks.comment);
  });
  return tr.setMeta('addToHistory', false);
}

/**
 * Puts a comment on a passage or an image, as an undo step of its own. Answers whether it has a place now: some text
 * takes no marks.
 */
export function anchorComment(editor: Editor, { from, to }: TextRange, commentId: string): boolean {
  const { tr, schema, doc, selection } = editor.state;
  if (isImageRange(doc, from, to)) tr.setNodeAttribute(from, 'commentId', commentId);
  else {
    tr.addMark(from, to, schema.mark('comment', { commentId }));
    // The author goes on writing: were the passage still selected, the next key would replace it.
    if (selection.from === from && selection.to === to) tr.setSelection(TextSelection.create(tr.doc, to));
  }
  editor.view.dispatch(closeHistory(tr));
  editor.view.dispatch(closeHistory(editor.state.tr));
  return commentIdsInDocument(editor.state.doc).has(commentId);
}

export function createCommentPlugin({ onActivate, isDeleted }: CommentPluginOptions): Plugin<CommentState> {
  const bringsBack = (transactions: readonly Transaction[], { doc }: EditorState) =>
    transactions.some((tr) => tr.docChanged && isHistoryTransaction(tr)) &&
    [...commentIdsInDocument(doc)].some(isDeleted);
  return new Plugin<CommentState>({
    key: commentPluginKey,
    state: {
      init: () => ({ held: null, focusedId: null, highlights: DecorationSet.empty }),
      apply: follow,
    },
    appendTransaction: (transactions, _, state) =>
      bringsBack(transactions, state) ? removeComments(state.tr, isDeleted) : null,
    props: {
      decorations: (state) => commentPluginKey.getState(state)?.highlights,
      handleClick({ state, dispatch }: EditorView, position) {
        const commentId = commentAt(state.doc, position);
        if (!commentId) return false;
        // A click that is dealt with would leave a selected passage selected, for the next key to replace.
        dispatch(state.tr.setSelection(TextSelection.create(state.doc, position)));
        onActivate(commentId);
        return true;
      },
      // The click also selects the image, as on any other.
      handleClickOn(_, __, node) {
        const commentId = isAuthorImage(node) && readCommentId(node);
        if (commentId) onActivate(commentId);
        return false;
      },
    },
  });
}
