import { Extension } from '@tiptap/core';
import { type EditorState, Plugin } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';

/**
 * For 200 ms after a focus the view takes a caret at the very start for the browser's doing, and puts it back where it
 * was. Once a key was pressed it is the author's.
 */
const trustCaret = (view: EditorView): void => {
  (view as unknown as { input: { lastFocus: number } }).input.lastFocus = 0;
};

/**
 * Who begins a paragraph with Tab goes on writing there. Escape and then Tab lead out of the text, as Shift+Tab does,
 * for whoever has no mouse.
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

/** Keys in a document, which is a place to write in; in a form Tab goes on to the next field. */
export const TextKeys = Extension.create({
  name: 'textKeys',
  priority: 10, // a list moves its items with Tab
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: { keydown: trustCaret },
        handleKeyDown: keepTab(),
      },
    }),
  ],
});
