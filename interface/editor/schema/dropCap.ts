import { type Editor, Extension, findParentNode } from '@tiptap/core';

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    dropCap: { toggleDropCap: () => ReturnType };
  }
}

/** The paragraph whose first letter a drop cap command concerns: the nearest one around the selection's start. */
const findParagraph = findParentNode((node) => node.type.name === 'paragraph');

export const isDropCapActive = (editor: Editor | null): boolean =>
  editor !== null && Boolean(findParagraph(editor.state.selection)?.node.attrs.dropCap);

export const DropCap = Extension.create({
  name: 'dropCap',
  addGlobalAttributes: () => [
    {
      types: ['paragraph'],
      attributes: {
        dropCap: {
          default: false,
          keepOnSplit: false,
          parseHTML: (element) => element.getAttribute('data-drop-cap') === 'true',
          renderHTML: ({ dropCap }) => (dropCap ? { 'data-drop-cap': 'true', class: 'editor-dropcap' } : {}),
        },
      },
    },
  ],
  addKeyboardShortcuts() {
    return {
      // Parted before its end, a paragraph would leave both halves with one.
      Enter: () => {
        const { parent, depth } = this.editor.state.selection.$from;
        if (!parent.attrs.dropCap || depth > 1) return false;
        return this.editor.chain().splitBlock().resetAttributes('paragraph', 'dropCap').run();
      },
    };
  },
  addCommands: () => ({
    toggleDropCap:
      () =>
      ({ tr, dispatch }) => {
        const paragraph = findParagraph(tr.selection);
        if (!paragraph) return false;
        if (dispatch) tr.setNodeAttribute(paragraph.pos, 'dropCap', !paragraph.node.attrs.dropCap);
        return true;
      },
  }),
});
