import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';

/**
 * Marks the paragraph that is written in, so that it is always laid out. In one that is not, as a new one until the
 * next frame, the browser leaves the caret before the first letter: "The" typed fast on a busy machine became "heT".
 * The one before it as well: parted by Enter, a very long one kept its old height for a frame, and the page jumped.
 */
export const CaretParagraph = Extension.create({
  name: 'caretParagraph',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        decorations({ doc, selection: { $head } }) {
          if ($head.depth === 0) return null;
          const start = $head.before(1);
          const before = doc.resolve(start).nodeBefore;
          const laidOut = (from: number, to: number) => Decoration.node(from, to, { class: 'has-caret' });
          return DecorationSet.create(doc, [
            ...(before ? [laidOut(start - before.nodeSize, start)] : []),
            laidOut(start, $head.after(1)),
          ]);
        },
      },
    }),
  ],
});
