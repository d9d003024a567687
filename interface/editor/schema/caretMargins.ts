import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';

/** Keeps the caret's line out from under sticky bars, as far as the CSS property `scroll-margin` of the text says. */
export const CaretMargins = Extension.create({
  name: 'caretMargins',
  addProseMirrorPlugins() {
    const read = (side: 'Top' | 'Bottom') =>
      Number.parseFloat(getComputedStyle(this.editor.view.dom)[`scrollMargin${side}`]) || 5;
    // ProseMirror reads them at each scroll.
    const margins = {
      left: 5,
      right: 5,
      get top() {
        return read('Top');
      },
      get bottom() {
        return read('Bottom');
      },
    };
    return [new Plugin({ props: { scrollThreshold: margins, scrollMargin: margins } })];
  },
});
