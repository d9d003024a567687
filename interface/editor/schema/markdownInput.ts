import { Extension, InputRule, markInputRule } from '@tiptap/core';

// The opening delimiter stands at the start of the block or after white space; what it encloses is not blank.
const MARK_RULES: [markName: string, typed: RegExp][] = [
  ['bold', /(?:^|\s)\*\*(?!\s*\*)([^*]+)\*\*$/],
  ['bold', /(?:^|\s)__(?!\s*_)([^_]+)__$/],
  ['italic', /(?:^|\s)\*(?!\s*\*)([^*]+)\*$/],
  ['italic', /(?:^|\s)_(?!\s*_)([^_]+)_$/],
  ['code', /(?:^|\s)`(?!\s*`)([^`]+)`$/],
  ['strike', /(?:^|\s)~~(?!\s*~)([^~]+)~~$/],
];

const emDash = new InputRule({
  find: /--$/,
  handler: ({ state, range }) => {
    const marks = state.storedMarks ?? state.selection.$from.marks();
    if (marks.some((mark) => mark.type.name === 'code')) return null;
    state.tr.insertText('—', range.from, range.to);
  },
});

/**
 * Converts typed Markdown, such as "**bold**". The priority puts its rules before those of Tiptap's starter kit. Each
 * conversion is a separate undo step, so that Ctrl+Z first restores what was typed.
 */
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
  addInputRules() {
    const { marks } = this.editor.schema;
    return [
      emDash,
      ...MARK_RULES.flatMap(([name, find]) =>
        marks[name] ? [markInputRule({ find, type: marks[name] })] : [],
      ),
    ];
  },
});
