import { Extension, getNodeType } from '@tiptap/core';
import { type EditorState, NodeSelection, Plugin, TextSelection, type Transaction } from '@tiptap/pm/state';

/** The cursor in an empty paragraph behind the selected block; null when none is selected. */
function stepBehind({ selection, schema, tr }: EditorState): Transaction | null {
  if (!(selection instanceof NodeSelection) || !selection.node.isAtom) return null;
  const end = selection.to;
  const next = selection.$to.nodeAfter;
  const isFree = next?.isTextblock && next.content.size === 0;
  if (!isFree) tr.insert(end, getNodeType('paragraph', schema).create());
  return tr.setSelection(TextSelection.create(tr.doc, end + 1)).scrollIntoView();
}

/**
 * An image or a break is selected by its tools, by a paste and by the arrow keys that pass it. Whoever writes on then
 * must not lose it to the next letter, which goes into a paragraph behind it. Delete and a paste still replace it.
 */
export const SelectedBlock = Extension.create({
  name: 'selectedBlock',
  // Before the rules for what is typed: those would look for its beginning in the block.
  priority: 200,
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTextInput({ state, dispatch }, _from, _to, text) {
          const step = stepBehind(state);
          if (step) dispatch(step.insertText(text));
          return step !== null;
        },
        // An accent, or the first key of another script: the browser writes by itself, where the cursor then is.
        handleKeyDown({ state, dispatch }, { key }) {
          const step = key === 'Dead' || key === 'Process' ? stepBehind(state) : null;
          if (step) dispatch(step);
          return false;
        },
      },
    }),
  ],
});
