import { Extension } from '@tiptap/core';
import { type NodeSelection, Plugin, Selection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';

/** The editor that a drag began in last. */
let source: EditorView | null = null;

/**
 * After a drop into another editor, as from a chapter into a note, Tiptap deletes what is selected in the first one. So
 * exactly what was dragged is selected there: an image may be dragged while a passage is selected, and a copy stays.
 */
function selectDragged({ state, dispatch, dragging }: EditorView, isCopy: boolean): void {
  const { tr, selection } = state;
  const image = (dragging as { node?: NodeSelection } | null)?.node;
  const caret = Selection.findFrom(selection.$to, 1, true) ?? Selection.findFrom(selection.$to, -1, true);
  const dragged = isCopy ? caret : image;
  if (dragged) dispatch(tr.setSelection(dragged));
}

export const DragToOtherField = Extension.create({
  name: 'dragToOtherField',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          dragstart(view) {
            source = view;
          },
          // Dropped into a plain field, such as the search: the passage stays in the text, with its formatting.
          beforeinput(_, event) {
            if (event.inputType === 'deleteByDrag') event.preventDefault();
          },
          drop(view, { ctrlKey, altKey }) {
            if (source?.dragging && source !== view) selectDragged(source, ctrlKey || altKey);
            source = null;
            // The browser sends none if the drop has removed the dragged text from its place. For Tiptap the drag would go
            // on: at the next drop, even from another program, it would delete what is selected by then.
            queueMicrotask(() => window.dispatchEvent(new Event('dragend')));
          },
        },
      },
    }),
  ],
});
