import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';

/**
 * Marks the paragraph that is written in, so that it is always laid out. In one that is not, as a new one until the
 * next frame, the browser leaves the caret before the first letter: "The" typed fast on a busy machine became "heT".
 */
export const CaretParagraph = Extension.create({
  name: 'caretParagraph',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        decorations({ doc, selection: { $head } }) {
          if ($head.depth === 0) return null;
          const paragraph = Decoration.node($head.before(1), $head.after(1), { class: 'has-caret' });
          return DecorationSet.create(doc, [paragraph]);
        },
      },
    }),
  ],
});
