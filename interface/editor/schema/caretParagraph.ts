import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';

/**
 * Switches `content-visibility: auto` off (see `prose.css`) for the caret's paragraph: until a new one has a layout,
 * the browser leaves the caret before its first letter, and "The" became "heT". Also for the previous paragraph: a long
 * one that was split by Enter kept its old height for a frame, and the page jumped.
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
