import { type Command, Extension } from '@tiptap/core';
import { isHistoryTransaction } from '@tiptap/pm/history';
import type { Node } from '@tiptap/pm/model';
import { Plugin, TextSelection, type Transaction } from '@tiptap/pm/state';
import { Mapping } from '@tiptap/pm/transform';
import { resolveEditorSceneBreakStyle } from '../../../shared/text/sceneBreaks';

/** Whether a scene break still has its own text, such as "* * *". With other text it is edited like any paragraph. */
export const isWholeSceneBreak = (node: Node): boolean =>
  node.attrs.sceneBreak === true && resolveEditorSceneBreakStyle({ text: node.textContent }) !== null;

/** Deletes the scene break next to the caret. If the caret is in it, an empty paragraph replaces it. */
const deleteSceneBreak =
  (side: 'before' | 'after'): Command =>
  ({ tr, state }) => {
    const { $from, empty } = tr.selection;
    if (!empty || !$from.parent.isTextblock) return false;
    if (isWholeSceneBreak($from.parent)) {
      tr.replaceWith($from.before(), $from.after(), state.schema.node('paragraph'));
      tr.setSelection(TextSelection.create(tr.doc, $from.start()));
      return true;
    }
    const isAtEdge = $from.parentOffset === (side === 'before' ? 0 : $from.parent.content.size);
    let { depth } = $from;
    // From the end of a list, Delete reaches the block after it. At its start, Backspace first ends the list item.
    while (side === 'after' && depth > 1 && $from.after(depth) === $from.end(depth - 1)) depth--;
    const $edge = tr.doc.resolve($from[side](depth));
    let beside = side === 'before' ? $edge.nodeBefore : $edge.nodeAfter;
    let levels = 0; // a quotation or list may end with the scene break
    for (; beside && !beside.isTextblock; levels++)
      beside = side === 'before' ? beside.lastChild : beside.firstChild;
    if (!isAtEdge || !beside || !isWholeSceneBreak(beside)) return false;
    const from = side === 'before' ? $edge.pos - levels - beside.nodeSize : $edge.pos + levels;
    tr.deleteRange(from, from + beside.nodeSize);
    return true;
  };

/** Enter in a scene break: adds a paragraph after it or, with the caret at its start, before it. */
const leaveSceneBreak: Command = ({ tr, state }) => {
  const { $from, empty } = tr.selection;
  if (!empty || !isWholeSceneBreak($from.parent)) return false;
  const at = $from.parentOffset === 0 ? $from.before() : $from.after();
  tr.insert(at, state.schema.node('paragraph'));
  tr.setSelection(TextSelection.create(tr.doc, at + 1)).scrollIntoView();
  return true;
};

/** Removes the rest of a scene break's signs from a paragraph that it was joined with. */
function clearRest(tr: Transaction, from: number, to: number): void {
  const { parent } = tr.doc.resolve(from);
  if (parent.isTextblock && !isWholeSceneBreak(parent)) tr.delete(from, to);
}

/** Removes a scene break's formatting from paragraphs that have it without being one. */
function clearFormatting(tr: Transaction, from: number, to: number): void {
  tr.doc.nodesBetween(from, to, (node, position) => {
    if (node.attrs.sceneBreak && !isWholeSceneBreak(node))
      tr.setNodeMarkup(position, null, { ...node.attrs, sceneBreak: false, sceneBreakStyle: null });
  });
}

/** Puts a scene break back on its own line after the text before it was deleted, up to the start of the break. */
function partFromText(tr: Transaction, position: number, sceneBreak: Node): void {
  const $start = tr.doc.resolve(position);
  const { parent, parentOffset } = $start;
  const rest = parent.textBetween(parentOffset, parent.content.size);
  if (isWholeSceneBreak(parent) || rest !== sceneBreak.textContent) return;
  const { empty, head } = tr.selection;
  if (parentOffset === 0) tr.setNodeMarkup($start.before(), sceneBreak.type, sceneBreak.attrs);
  else tr.split(position, 1, [{ type: sceneBreak.type, attrs: sceneBreak.attrs }]);
  if (empty && head === position) tr.setSelection(TextSelection.create(tr.doc, position));
}

/** Keeps scene breaks whole. A sentence joined with one would count as a scene break, and not as the author's words. */
export const SceneBreakKeys = Extension.create({
  name: 'sceneBreakKeys',
  addKeyboardShortcuts() {
    const run = (command: Command) => () => this.editor.commands.command(command);
    const del = run(deleteSceneBreak('after'));
    // Right after an input rule has converted text, Backspace restores what was typed.
    const backspace = () => this.editor.commands.undoInputRule() || run(deleteSceneBreak('before'))();
    return {
      Backspace: backspace,
      'Shift-Backspace': backspace,
      'Mod-Backspace': backspace,
      Delete: del,
      'Mod-Delete': del,
      Enter: run(leaveSceneBreak),
    };
  },
  addProseMirrorPlugins: () => [
    new Plugin({
      // Deleting a selection that begins or ends inside a scene break joins the rest of the break with a sentence.
      appendTransaction(transactions, { selection: { $from, $to } }, { tr }) {
        // Not after undo or redo: their steps already include removing the rest of the scene break.
        if (!transactions.some((change) => change.docChanged && !isHistoryTransaction(change))) return null;
        const mapping = new Mapping(transactions.flatMap((change) => change.mapping.maps));
        if (isWholeSceneBreak($to.parent) && !$to.sameParent($from) && $to.parentOffset === 0)
          partFromText(tr, mapping.map($to.pos), $to.parent);
        else if (isWholeSceneBreak($to.parent)) clearRest(tr, mapping.map($to.pos), mapping.map($to.end()));
        if (isWholeSceneBreak($from.parent))
          clearRest(tr, mapping.map($from.start(), -1), mapping.map($from.pos, -1));
        if (isWholeSceneBreak($from.parent) || isWholeSceneBreak($to.parent)) {
          mapping.appendMapping(tr.mapping);
          clearFormatting(tr, mapping.map($from.pos, -1), mapping.map($to.pos));
        }
        return tr.docChanged ? tr : null;
      },
    }),
  ],
});
