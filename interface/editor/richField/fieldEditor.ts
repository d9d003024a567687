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
  return clean(html).replace(/^<\w+/, (tag) => tag + copied);
}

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
