import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';

/**
 * ProseMirror counts every Escape as its own, used or not. Here only a handler that answers true keeps it; otherwise it
 * goes on to close the newest layer: a popup, the find bar, focus mode.
 */
export const EscapeKey = Extension.create({
  name: 'escapeKey',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          keydown(view, event) {
            if (event.key !== 'Escape' || event.isComposing) return false;
            if (view.someProp('handleKeyDown', (handle) => handle(view, event))) event.preventDefault();
            return true;
          },
        },
      },
    }),
  ],
});
