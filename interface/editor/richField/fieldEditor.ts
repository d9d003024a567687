import { Editor } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import { richTextInputToHtml } from '../../../shared/text/plainText';
import { canonicalEntityRichHtml } from '../../../shared/text/richText';
import { loadHtml, readHtml } from '../document/readHtml';
import { serializeRichTextHtml } from '../document/writeHtml';
import { createRichTextExtensions } from '../schema/createRichTextExtensions';
import { EntityRichMentionMark } from '../schema/entityMention';

export type RichTextInputFormat = 'html' | 'plain';

export const createFieldEditor = (placeholder: string): Editor =>
  new Editor({
    extensions: createRichTextExtensions({
      preset: 'standard',
      placeholder,
      additionalExtensions: [EntityRichMentionMark],
    }),
  });

/** What the surface around the text says of itself, beside what every editor says. */
export function describeSurface(editor: Editor, label: string, isResizable: boolean): void {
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

/** Only what a field may hold. Text copied from an editor keeps its mark, and with it its blanks. */
export function cleanPastedField(html: string, clean = canonicalEntityRichHtml): string {
  const [copied = ''] = / data-pm-slice="[^"]*"/.exec(html) ?? [];
  return clean(separateLines(html, clean)).replace(/^<\w+/, (tag) => tag + copied);
}

const BLOCKS =
  'address, article, aside, blockquote, caption, center, dd, details, div, dl, dt, figcaption, figure, footer, ' +
  'h1, h2, h3, h4, h5, h6, header, hr, li, main, nav, ol, p, pre, section, summary, table, td, th, ul';

/** Mails put their lines, and tables their words, into elements that are not kept: paragraphs keep them apart. */
function separateLines(html: string, clean: (html: string) => string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  for (const block of body.querySelectorAll(BLOCKS)) {
    const isKept = clean(`<${block.localName}></${block.localName}>`) !== '';
    if (!isKept) wrapLines(block);
  }
  return body.innerHTML;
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
      // A break that ends a line shows nothing, and alone it stands for an empty one.
      if (node.nodeName === 'BR' && (!node.nextSibling || isBlock(node.nextSibling))) node.remove();
      else line.append(node);
    }
  }
}

const isBlock = (node: Node): boolean =>
  node instanceof Element && (node.matches(BLOCKS) || node.querySelector(BLOCKS) !== null);

/** The text as the host will store it, so that what comes back after a save is the same; white space alone is none. */
export const readField = (editor: Editor): string =>
  editor.state.doc.textContent.trim() === '' ? '' : canonicalEntityRichHtml(serializeRichTextHtml(editor));

/** Another text, with an undo history of its own. */
export const loadField = (editor: Editor, value: string, format: RichTextInputFormat): void =>
  loadHtml(editor, richTextInputToHtml(value, format));

/** Another text in place of this one, as a step of its own that the author can take back. */
export const replaceField = (editor: Editor, value: string, format: RichTextInputFormat): boolean =>
  editor
    .chain()
    .command(({ tr }) => Boolean(closeHistory(tr)))
    .setContent(readHtml(editor.schema, richTextInputToHtml(value, format)), { emitUpdate: false })
    .run();
