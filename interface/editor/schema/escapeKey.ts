import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';

/**
 * ProseMirror calls `preventDefault` for every Escape. With this extension, that happens only if a handler returns
 * true. Otherwise the key closes the topmost layer: a popup, the find bar or focus mode.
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
