import { type Command, Extension } from '@tiptap/core';
import { isHistoryTransaction } from '@tiptap/pm/history';
import type { Node } from '@tiptap/pm/model';
import { Plugin, TextSelection, type Transaction } from '@tiptap/pm/state';
import { Mapping } from '@tiptap/pm/transform';
import { resolveEditorSceneBreakStyle } from '../../../shared/text/sceneBreaks';

/** A break that still holds its own text. One with the author's words is edited as any paragraph. */
export const isWholeSceneBreak = (node: Node): boolean =>
  node.attrs.sceneBreak === true && resolveEditorSceneBreakStyle({ text: node.textContent }) !== null;

/** Beside the cursor a break goes; around it, it leaves its line to the author. */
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
    // At the end of a list the break stands behind the whole list; at its start Backspace first leaves the list.
    while (side === 'after' && depth > 1 && $from.after(depth) === $from.end(depth - 1)) depth--;
    const $edge = tr.doc.resolve($from[side](depth));
    const beside = side === 'before' ? $edge.nodeBefore : $edge.nodeAfter;
    if (!isAtEdge || !beside || !isWholeSceneBreak(beside)) return false;
    const from = side === 'before' ? $edge.pos - beside.nodeSize : $edge.pos;
    tr.delete(from, from + beside.nodeSize);
    return true;
  };

/** Writing goes on before the break, where the cursor is at its start, or behind it. */
const leaveSceneBreak: Command = ({ tr, state }) => {
  const { $from, empty } = tr.selection;
  if (!empty || !isWholeSceneBreak($from.parent)) return false;
  const at = $from.parentOffset === 0 ? $from.before() : $from.after();
  tr.insert(at, state.schema.node('paragraph'));
  tr.setSelection(TextSelection.create(tr.doc, at + 1)).scrollIntoView();
  return true;
};

/** Of a break that a change has opened neither its dashes stay nor its form. */
function clearRest(tr: Transaction, from: number, to: number): void {
  const $from = tr.doc.resolve(from);
  const { parent } = $from;
  if (!parent.isTextblock || isWholeSceneBreak(parent)) return;
  tr.delete(from, to);
  if (parent.attrs.sceneBreak)
    tr.setNodeMarkup($from.before(), null, { ...parent.attrs, sceneBreak: false, sceneBreakStyle: null });
}

/** Without these a break is joined with the author's sentence, which is then neither counted nor exported. */
export const SceneBreakKeys = Extension.create({
  name: 'sceneBreakKeys',
  addKeyboardShortcuts() {
    const run = (command: Command) => () => this.editor.commands.command(command);
    const del = run(deleteSceneBreak('after'));
    // Right behind a conversion this key gives back what was typed.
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
      // With a selection that reaches into it, a break is joined with the author's sentence all the same.
      appendTransaction(transactions, { selection: { $from, $to } }, { tr }) {
        // Undo and redo bring along what was cleared.
        if (!transactions.some((change) => change.docChanged && !isHistoryTransaction(change))) return null;
        const mapping = new Mapping(transactions.flatMap((change) => change.mapping.maps));
        if (isWholeSceneBreak($to.parent)) clearRest(tr, mapping.map($to.pos), mapping.map($to.end()));
        if (isWholeSceneBreak($from.parent))
          clearRest(tr, mapping.map($from.start(), -1), mapping.map($from.pos, -1));
        return tr.docChanged ? tr : null;
      },
    }),
  ],
});
