import { Extension, InputRule, Mark, markInputRule, markPasteRule } from '@tiptap/core';
import { StarterKit } from '@tiptap/starter-kit';

const DELIMITERS: Record<string, string[]> = {
  bold: ['**', '__'],
  italic: ['*', '_'],
  code: ['`'],
  strike: ['~~'],
};

/**
 * The opening delimiter stands at the start of the block or after white space. What it encloses neither begins nor ends
 * with white space, so that "5 * 3 * 2" and "Name: __ Date: __" keep their signs.
 */
const findEnclosed = (name: string, end: string, flags?: string): RegExp[] =>
  (DELIMITERS[name] ?? []).map((delimiter) => {
    const sign = delimiter.replaceAll('*', '\\*');
    return new RegExp(`(?:^|\\s)${sign}(?!\\s)([^${delimiter[0]}]+)(?<!\\s)${sign}${end}`, flags);
  });

/** Converts typed and pasted Markdown, such as "**bold**", into the mark. */
export const withMarkdown = (mark: Mark): Mark =>
  mark.extend({
    addInputRules() {
      return findEnclosed(this.name, '$').map((find) => markInputRule({ find, type: this.type }));
    },
    addPasteRules() {
      return findEnclosed(this.name, '', 'g').map((find) => markPasteRule({ find, type: this.type }));
    },
  });

/** Tiptap's starter kit, with these rules for Markdown in place of its own. */
export const TextKit = StarterKit.extend({
  addExtensions() {
    return (this.parent?.() ?? []).map((part) => (part instanceof Mark ? withMarkdown(part) : part));
  },
});

const emDash = new InputRule({
  find: /--$/,
  handler: ({ state, range }) => {
    const marks = state.storedMarks ?? state.selection.$from.marks();
    if (marks.some((mark) => mark.type.name === 'code')) return null;
    state.tr.insertText('—', range.from, range.to);
  },
});

/** Converts "--" into a dash. The priority puts its keys before those of Tiptap's starter kit. */
export const MarkdownInput = Extension.create({
  name: 'markdownInput',
  priority: 1000,
  addKeyboardShortcuts() {
    return {
      // "#", "*" or "2." alone can mark a new scene. Tiptap takes Enter for a space, and would begin a list.
      Enter: () => {
        const { $from, empty } = this.editor.state.selection;
        const { type, attrs } = $from.parent;
        if (!empty || type.name !== 'paragraph' || attrs.sceneBreak) return false;
        const isSign = /^(#{1,6}|[-+*>]|\d+\.)$/.test($from.parent.textBetween(0, $from.parentOffset));
        return isSign && $from.node(-1).type.name !== 'listItem' && this.editor.commands.splitBlock();
      },
    };
  },
  addInputRules: () => [emDash],
});
