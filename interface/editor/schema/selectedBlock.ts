import { Extension, getNodeType } from '@tiptap/core';
import { NodeSelection, Plugin, TextSelection } from '@tiptap/pm/state';

/**
 * An image or a break is selected by its tools, by a paste and by the arrow keys that pass it. Whoever writes on then
 * must not lose it to the next letter, which goes into a paragraph behind it. Delete and a paste still replace it.
 */
export const SelectedBlock = Extension.create({
  name: 'selectedBlock',
  // Before the rules for what is typed: those would look for its beginning in the block.
  priority: 200,
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTextInput({ state, dispatch }, _from, _to, text) {
          const { selection, schema, tr } = state;
          if (!(selection instanceof NodeSelection) || !selection.node.isBlock) return false;
          const end = selection.to;
          const next = selection.$to.nodeAfter;
          const isFree = next?.isTextblock && next.content.size === 0;
          if (!isFree) tr.insert(end, getNodeType('paragraph', schema).create());
          tr.setSelection(TextSelection.create(tr.doc, end + 1));
          dispatch(tr.insertText(text).scrollIntoView());
          return true;
        },
      },
    }),
  ],
});
