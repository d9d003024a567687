import { Editor } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import { richTextInputToHtml } from '../../../shared/text/plainText';
import { canonicalEntityRichHtml } from '../../../shared/text/richText';
import { loadHtml, readHtml } from '../document/readHtml';
import { breakLines, serializeRichTextHtml } from '../document/writeHtml';
import { CaretMargins } from '../schema/caretMargins';
import { createRichTextExtensions } from '../schema/createRichTextExtensions';
import { EntityRichMentionMark } from '../schema/entityMention';
import { BLOCKS, isBlock, readForeignHtml } from '../schema/foreignHtml';

export type RichTextInputFormat = 'html' | 'plain';

export const createFieldEditor = (placeholder: string): Editor =>
  new Editor({
    extensions: createRichTextExtensions({
      preset: 'standard',
      placeholder,
      additionalExtensions: [EntityRichMentionMark, CaretMargins],
    }),
  });

/** Sets the attributes of the editor's element, and the filter for pasted HTML. */
export function configureField(editor: Editor, label: string, isResizable: boolean): void {
  editor.setOptions({
    editorProps: {
      transformPastedHTML: (html) => cleanPastedField(html),
      attributes: {
        role: 'textbox',
        'aria-multiline': 'true',
        'aria-label': label,
        class: `editor-prose entity-rich-text-surface${isResizable ? ' resize-y' : ''}`,
      },
    },
  });
}

/** Removes what a field may not contain, but not `data-pm-slice`: with it, ProseMirror preserves copied spaces. */
export function cleanPastedField(html: string, clean = canonicalEntityRichHtml): string {
  const [copied = ''] = / data-pm-slice="[^"]*"/.exec(html) ?? [];
  return clean(keepStructure(html, clean)).replace(/^<\w+/, (tag) => tag + copied);
}

/**
 * Writes lists, emphasis and lines with elements that may stay, where they would be lost with a style or a block that is
 * removed, such as a mail's `div` or a table's cell.
 */
function keepStructure(html: string, clean: (html: string) => string): string {
  const body = readForeignHtml(html);
  // What is copied from a document on the web lies in a `b` that isn't bold, but only according to its style.
  for (const wrapper of body.querySelectorAll('b'))
    if (wrapper.style.fontWeight === 'normal') wrapper.replaceWith(...wrapper.childNodes);
  // Its bold and slanted words are so only by their style, which is removed.
  for (const words of body.querySelectorAll('span')) {
    const { fontWeight, fontStyle } = words.style;
    if (/^(bold|[5-9]\d\d)/.test(fontWeight)) wrapContent(words, 'strong');
    if (fontStyle === 'italic') wrapContent(words, 'em');
  }
  // The lines of a chat message may be parted by line feeds, which are blanks without the style that is removed.
  for (const text of body.querySelectorAll<HTMLElement>('[style*="white-space"]'))
    if (/^(pre|break-spaces)/.test(text.style.whiteSpace) && !text.querySelector(BLOCKS)) breakLines(text);
  for (const block of body.querySelectorAll(BLOCKS)) {
    const isKept = clean(`<${block.localName}></${block.localName}>`) !== '';
    if (!isKept) wrapLines(block);
  }
  return body.innerHTML;
}

function wrapContent(element: Element, name: string): void {
  const mark = element.ownerDocument.createElement(name);
  mark.append(...element.childNodes);
  element.append(mark);
}

function wrapLines(block: Element): void {
  let line: Element | null = null;
  for (const node of [...block.childNodes]) {
    if (isBlock(node)) line = null;
    else if (line || node.nodeName === 'BR' || /[^ \t\r\n\f]/.test(node.textContent ?? '')) {
      if (!line) {
        line = block.ownerDocument.createElement('p');
        node.before(line);
      }
      // A `<br>` at the end of a line is invisible. Alone on its line, it leaves an empty paragraph.
      if (node.nodeName === 'BR' && (!node.nextSibling || isBlock(node.nextSibling))) node.remove();
      else line.append(node);
    }
  }
}

/** The HTML in the form that the host stores, so that a save returns the same. Empty if there is only white space. */
export const readField = (editor: Editor): string =>
  editor.state.doc.textContent.trim() === '' ? '' : canonicalEntityRichHtml(serializeRichTextHtml(editor));

/** Loads another text and clears the undo history. */
export const loadField = (editor: Editor, value: string, format: RichTextInputFormat): void =>
  loadHtml(editor, richTextInputToHtml(value, format));

/** Replaces the text as a separate undo step. */
export const replaceField = (editor: Editor, value: string, format: RichTextInputFormat): boolean =>
  editor
    .chain()
    .command(({ tr }) => Boolean(closeHistory(tr)))
    .setContent(readHtml(editor.schema, richTextInputToHtml(value, format)), { emitUpdate: false })
    .run();
