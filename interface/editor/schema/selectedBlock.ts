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

/** Moves the caret to an empty paragraph after the selected block; null if no block is selected. */
function moveCaretBehind({ selection, schema, tr }: EditorState): Transaction | null {
  const end = endOfBlock(selection);
  if (end === null) return null;
  const next = tr.doc.resolve(end).nodeAfter;
  const isFree = next?.isTextblock && next.content.size === 0;
  if (!isFree) tr.insert(end, getNodeType('paragraph', schema).create());
  return tr.setSelection(TextSelection.create(tr.doc, end + 1)).scrollIntoView();
}

/**
 * Typing never replaces a selected image or break, but goes into a paragraph after it: authors select one without
 * noticing, by its toolbar, a paste or the arrow keys. Delete and a paste still replace it. Text typed inside a scene
 * break also goes into a paragraph after it.
 */
export const SelectedBlock = Extension.create({
  name: 'selectedBlock',
  // Before the input rules, which would look for text in the selected block.
  priority: 200,
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTextInput({ state, dispatch }, _from, _to, text) {
          const step = moveCaretBehind(state);
          if (step) dispatch(step.insertText(text));
          return step !== null;
        },
        // A dead key or an input method (IME): the browser itself inserts the text, at the caret.
        handleKeyDown({ state, dispatch }, { key }) {
          const step = key === 'Dead' || key === 'Process' ? moveCaretBehind(state) : null;
          if (step) dispatch(step);
          return false;
        },
      },
    }),
  ],
});
