/** The text that is open in the editor, for the checks beside it: they lead to passages of it and mend them. */
import type { Editor, EditorEvents } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import { TextSelection } from '@tiptap/pm/state';
import { useEffect } from 'react';
import type { TextRange } from '../../editor/document/rewrite';
import { findTextPosition, getEditorDocumentText } from '../../editor/document/wordCount';
import { checkGrammar, type GrammarIssue } from './grammar';

interface OpenText {
  documentId: string;
  editor: Editor;
}

/** A passage of the plain text of a document. */
interface DocumentPassage {
  documentId: string;
  from: number;
  text: string;
}

let open: OpenText | null = null;
/** To be shown as soon as its document is open. */
let awaited: DocumentPassage | null = null;

/** For as long as the editor shows the document; answers how to end that. */
function lendText(text: OpenText): () => void {
  open = text;
  if (awaited?.documentId === text.documentId) showPassage(awaited);
  awaited = null;
  return () => {
    if (open === text) open = null;
  };
}

/** Stands in the editor, without being seen. */
export function CheckedText({ editor, document }: { editor: Editor; document: { id: string } }): null {
  useEffect(() => lendText({ documentId: document.id, editor }), [editor, document.id]);
  return null;
}

/** The editor that holds a document, when it is open. */
export const editorOf = (documentId: string | null): Editor | null =>
  open && open.documentId === documentId ? open.editor : null;

/** Selects a passage, now or when its document has been opened. Answers whether it is open. */
export function showPassage(passage: DocumentPassage): boolean {
  const editor = editorOf(passage.documentId);
  awaited = editor ? null : passage;
  if (!editor) return false;
  const { doc } = editor.state;
  const from = findNearest(getEditorDocumentText(doc), passage);
  if (from >= 0)
    select(editor, {
      from: findTextPosition(doc, from),
      to: findTextPosition(doc, from + passage.text.length),
    });
  return true;
}

/** The same words may stand in a text more than once, and not quite where they did when it was read. */
function findNearest(text: string, { from, text: words }: DocumentPassage): number {
  const before = text.lastIndexOf(words, from);
  const after = text.indexOf(words, from);
  if (before < 0 || after < 0) return Math.max(before, after);
  return from - before <= after - from ? before : after;
}

function select(editor: Editor, { from, to }: TextRange): void {
  const { view, state } = editor;
  view.focus();
  view.dispatch(state.tr.setSelection(TextSelection.create(state.doc, from, to)));
  bringToView(editor, from);
}

/** A frame later, when the page of a newly opened document has gone to its top. */
function bringToView(editor: Editor, position: number): void {
  requestAnimationFrame(() => {
    if (editor.isDestroyed) return;
    const { node } = editor.view.domAtPos(position);
    const line = node instanceof Element ? node : node.parentElement;
    line?.scrollIntoView({ block: 'center' });
  });
}

/** Knows where the passages of some issues are now, while the author goes on writing. */
export interface FollowedIssues {
  /** False when nothing is left of the passage. */
  show(issue: GrammarIssue): boolean;
  /** One undo step. False when the passage or what surrounds it has other words now, and nothing was changed. */
  mend(issue: GrammarIssue): boolean;
  leave(): void;
}

export function followIssues(editor: Editor, issues: readonly GrammarIssue[]): FollowedIssues {
  let { doc } = editor.state;
  const ranges = new Map(
    issues.map(({ id, from, to }) => [
      id,
      { from: findTextPosition(doc, from), to: findTextPosition(doc, to) },
    ]),
  );
  const follow = ({ transaction, appendedTransactions }: EditorEvents['transaction']) => {
    // Another text was loaded.
    if (transaction.before !== doc) ranges.clear();
    for (const { mapping, docChanged } of [transaction, ...appendedTransactions]) {
      if (!docChanged) continue;
      for (const range of ranges.values()) {
        range.from = mapping.map(range.from, 1);
        range.to = mapping.map(range.to, -1);
      }
    }
    doc = editor.state.doc;
  };
  editor.on('transaction', follow);

  const rangeOf = ({ id }: GrammarIssue): TextRange | null => {
    const range = ranges.get(id);
    return range && range.from < range.to ? range : null;
  };
  return {
    show(issue) {
      const range = rangeOf(issue);
      if (range) select(editor, range);
      return range !== null;
    },
    mend(issue) {
      const range = rangeOf(issue);
      return range !== null && editor.isEditable && mend(editor, range, issue);
    },
    leave: () => void editor.off('transaction', follow),
  };
}

/** Whether a suggestion can be put into the text: joining two paragraphs is more than it says. */
export const isMendable = ({ suggestion, from, to }: GrammarIssue, text: string): boolean =>
  suggestion !== undefined && !text.slice(from, to).includes('\n');

function mend(editor: Editor, { from, to }: TextRange, issue: GrammarIssue): boolean {
  const { tr, doc } = editor.state;
  const start = doc.resolve(from);
  if (!start.parent.isTextblock || to > start.end()) return false;
  // "the the" may have become "the theme": only a passage that the check would find again is changed.
  const line = getEditorDocumentText(start.parent);
  const isFoundAgain = checkGrammar(line).some(
    (found) =>
      found.messageKey === issue.messageKey &&
      found.excerpt === issue.excerpt &&
      found.from === from - start.start() &&
      found.to === to - start.start(),
  );
  if (!isFoundAgain) return false;
  const change = smallestChange(line.slice(from - start.start(), to - start.start()), issue.suggestion ?? '');
  tr.insertText(change.text, from + change.from, from + change.to);
  editor.view.dispatch(closeHistory(tr));
  editor.view.dispatch(closeHistory(editor.state.tr));
  bringToView(editor, from);
  return true;
}

/** What stays keeps its formatting and its comments. A capital at the start stays, too. */
function smallestChange(before: string, suggestion: string): { from: number; to: number; text: string } {
  const after = /^\p{Lu}/u.test(before)
    ? suggestion.charAt(0).toUpperCase() + suggestion.slice(1)
    : suggestion;
  const shorter = Math.min(before.length, after.length);
  let head = 0;
  while (head < shorter && before[head] === after[head]) head++;
  let tail = 0;
  while (tail < shorter - head && before.at(-1 - tail) === after.at(-1 - tail)) tail++;
  return { from: head, to: before.length - tail, text: after.slice(head, after.length - tail) };
}
