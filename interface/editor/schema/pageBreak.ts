import { Node } from '@tiptap/core';
import { insertBlock } from './insertBlock';

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    pageBreak: { insertPageBreak: () => ReturnType };
  }
}

export const EditorPageBreak = Node.create({
  name: 'pageBreak',
  group: 'block',
  atom: true,
  selectable: true,
  draggable: false,
  parseHTML: () => [{ tag: 'div[data-page-break="true"]' }],
  renderHTML: () => ['div', { 'data-page-break': 'true', class: 'editor-page-break' }],
  addCommands() {
    return {
      insertPageBreak: () => insertBlock(() => this.type.create()),
    };
  },
});
