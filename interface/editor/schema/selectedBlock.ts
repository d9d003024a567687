import { Extension, getNodeType } from '@tiptap/core';
import {
  type EditorState,
  NodeSelection,
  Plugin,
  Selection,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state';
import { isWholeSceneBreak } from './sceneBreakKeys';

/**
 * The place for text beside a selected image or break, or the scene break around the caret; otherwise null. It is after
 * the block, but before a scene break with the caret at its start, where deleting the paragraph above leaves it.
 */
export function besideBlock(selection: Selection): number | null {
  if (selection instanceof NodeSelection) return selection.node.isAtom ? selection.to : null;
  const { $from, empty } = selection;
  if (!empty || !isWholeSceneBreak($from.parent)) return null;
  return $from.parentOffset === 0 ? $from.before() : $from.after();
}

/** Moves the caret from a selected block, or from inside a scene break, to an empty line beside it; otherwise null. */
function moveCaretBeside({
  selection,
  schema,
  tr,
}: Pick<EditorState, 'selection' | 'schema' | 'tr'>): Transaction | null {
  const at = besideBlock(selection);
  if (at === null) return null;
  const next = tr.doc.resolve(at).nodeAfter;
  const isFree = next?.isTextblock && next.content.size === 0;
  if (!isFree) tr.insert(at, getNodeType('paragraph', schema).create());
  return tr.setSelection(TextSelection.create(tr.doc, at + 1)).scrollIntoView();
}

/** Puts an empty paragraph in place of selected whole ones, of which Tiptap's Enter leaves nothing that it can split. */
function replaceWholeBlocks({ selection, tr }: EditorState): Transaction | null {
  if (selection.empty || selection instanceof NodeSelection) return null;
  const at = tr.deleteSelection().mapping.map(selection.from);
  const { type, isTextblock } = tr.doc.resolve(at).parent;
  const block = isTextblock ? null : type.contentMatch.defaultType?.createAndFill();
  if (!block) return null;
  tr.insert(at, block);
  // If nothing is left of the last one, the caret is in the next paragraph, which the selection did not reach.
  const { parent, parentOffset } = selection.$to;
  if (parentOffset === parent.content.size) tr.setSelection(Selection.near(tr.doc.resolve(at + 1)));
  return tr.scrollIntoView();
}

/**
 * Text typed or pasted while an image or break is selected doesn't replace it, but goes into the line after it: authors
 * may not have noticed the selection, e.g. after using the arrow keys. Text typed or pasted inside a scene break also
 * goes into a line beside it.
 */
export const SelectedBlock = Extension.create({
  name: 'selectedBlock',
  // Runs before the input rules, which would look for text in the selected block.
  priority: 200,
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTextInput({ state, dispatch }, _from, _to, text) {
          const step = moveCaretBeside(state);
          if (step) dispatch(step.insertText(text));
          return step !== null;
        },
        // Only moves the caret: ProseMirror itself inserts what is pasted there.
        handlePaste({ state, dispatch }, _event, { size }) {
          const step = size > 0 ? moveCaretBeside(state) : null;
          if (step) dispatch(step);
          return false;
        },
        // Only for text: ProseMirror puts an image beside a scene break anyway.
        handleDrop(view, { clientX: left, clientY: top }, slice, isMoved) {
          const { doc, schema, tr, selection } = view.state;
          const isText = slice.content.firstChild?.isAtom === false;
          const at = isText ? view.posAtCoords({ left, top })?.pos : undefined;
          if (at === undefined) return false;
          const $at = doc.resolve(at);
          const isOnBreak = isWholeSceneBreak($at.parent);
          const { from, to } = selection;
          if (isMoved && at <= to && (isOnBreak ? $at.after() : at) >= from) return true; // released where it was
          if (!isOnBreak) return false;
          const step = moveCaretBeside({ selection: TextSelection.create(doc, at), schema, tr });
          if (!step) return false;
          step.replaceSelection(slice);
          if (isMoved) step.deleteRange(step.mapping.map(from), step.mapping.map(to));
          view.focus();
          view.dispatch(step);
          return true;
        },
        // For a dead key or an input method (IME), only moves the caret: the browser itself inserts the text there. A line
        // break would replace the block. `keyCode`: on Wayland and macOS, `key` doesn't tell that an input method has it.
        handleKeyDown({ state, dispatch }, { key, keyCode, shiftKey, ctrlKey, metaKey }) {
          const isLineBreak = key === 'Enter' && (shiftKey || ctrlKey || metaKey);
          const isCaretMoved = key === 'Dead' || keyCode === 229 || isLineBreak;
          const step = isCaretMoved
            ? moveCaretBeside(state)
            : key === 'Enter'
              ? replaceWholeBlocks(state)
              : null;
          if (step) dispatch(step);
          return key === 'Enter' && step !== null;
        },
      },
    }),
  ],
});
