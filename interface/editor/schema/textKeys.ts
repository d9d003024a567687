import { Extension } from '@tiptap/core';
import { type EditorState, Plugin } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';

/**
 * For 200 ms after a focus, ProseMirror assumes that the browser has moved the caret to the very start, and moves it
 * back. After a key press it was the author: this ends the 200 ms.
 */
const trustCaret = (view: EditorView): void => {
  (view as unknown as { input: { lastFocus: number } }).input.lastFocus = 0;
};

/**
 * Tab doesn't leave the text, because some authors begin a paragraph with it. Outside of lists, keyboard users leave it
 * with Shift+Tab, or with Escape and then Tab.
 */
function keepTab(): (view: EditorView, event: KeyboardEvent) => boolean {
  let escaped: EditorState | null = null;
  return ({ state }, { key, shiftKey }) => {
    if (key === 'Escape') escaped = state;
    if (key !== 'Tab' || shiftKey) return false;
    const isLeaving = escaped?.doc === state.doc && escaped.selection.eq(state.selection);
    escaped = null;
    return !isLeaving;
  };
}

/** Keys in the text of a document. Form fields don't have this extension, so that Tab can leave them. */
export const TextKeys = Extension.create({
  name: 'textKeys',
  priority: 10, // lists get the keys first: they indent their items with Tab
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: { keydown: trustCaret },
        handleKeyDown: keepTab(),
      },
    }),
  ],
});
