import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';

/**
 * What is dragged into another field, such as a note or the search, stays in the text as well. Undo in the other field
 * would not bring it back here.
 */
export const DragToOtherField = Extension.create({
  name: 'dragToOtherField',
  // Runs before Tiptap's own handlers, which delete what is selected in the editor where the last drag began.
  priority: 1000,
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          // For Tiptap, the drag has ended, and there is nothing to delete.
          drop: () => void window.dispatchEvent(new Event('dragend')),
          // Sent after a drop into a plain field.
          beforeinput(_, event) {
            if (event.inputType === 'deleteByDrag') event.preventDefault();
          },
        },
      },
    }),
  ],
});
