import { Extension, getNodeType } from '@tiptap/core';
import {
  type EditorState,
  NodeSelection,
  Plugin,
  type Selection,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state';
import { isWholeSceneBreak } from './sceneBreakKeys';

function endOfBlock(selection: Selection): number | null {
  if (selection instanceof NodeSelection) return selection.node.isAtom ? selection.to : null;
  const { $from, empty } = selection;
  return empty && isWholeSceneBreak($from.parent) ? $from.after() : null;
}

/** The cursor in an empty paragraph behind the selected block; null when none is selected. */
function stepBehind({ selection, schema, tr }: EditorState): Transaction | null {
  const end = endOfBlock(selection);
  if (end === null) return null;
  const next = tr.doc.resolve(end).nodeAfter;
  const isFree = next?.isTextblock && next.content.size === 0;
  if (!isFree) tr.insert(end, getNodeType('paragraph', schema).create());
  return tr.setSelection(TextSelection.create(tr.doc, end + 1)).scrollIntoView();
}

/**
 * An image or a break is selected by its tools, by a paste and by the arrow keys that pass it. Whoever writes on then
 * must not lose it to the next letter, which goes into a paragraph behind it. Delete and a paste still replace it. The
 * cursor among the dashes of a scene break writes there as well.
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
