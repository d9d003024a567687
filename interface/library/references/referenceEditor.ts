import { Editor } from '@tiptap/core';
import { sanitizeReferenceHtml } from '../../../shared/library/referenceHtml';
import type { ReferenceEntryRecord } from '../../../shared/records';
import { escapeText } from '../../../shared/text/htmlFragment';
import { loadHtml } from '../../editor/document/readHtml';
import { serializeRichTextHtml } from '../../editor/document/writeHtml';
import { cleanPastedField } from '../../editor/richField/fieldEditor';
import { CaretMargins } from '../../editor/schema/caretMargins';
import { CaretParagraph } from '../../editor/schema/caretParagraph';
import { StoredLink, StoredOrderedList } from '../../editor/schema/createRichTextExtensions';
import { DragToOtherField } from '../../editor/schema/dragToOtherField';
import { ReferenceEntityMentionMark } from '../../editor/schema/entityMention';
import { EscapeKey } from '../../editor/schema/escapeKey';
import { TextKit } from '../../editor/schema/markdownInput';
import { PastedHtml } from '../../editor/schema/pastedHtml';
import { SelectedBlock } from '../../editor/schema/selectedBlock';
import { Undo } from '../../editor/schema/undo';

/** The text of a library entry as it is stored. */
export interface ReferenceContent {
  value: string;
  format: ReferenceEntryRecord['contentFormat'];
}

/** Supports only the formatting that is kept when an entry is saved. */
export const createReferenceEditor = (): Editor =>
  new Editor({
    extensions: [
      TextKit.configure({
        heading: false,
        code: false,
        codeBlock: false,
        horizontalRule: false,
        underline: false,
        trailingNode: false,
        link: false,
        orderedList: false,
        undoRedo: false,
      }),
      Undo,
      StoredOrderedList,
      StoredLink.configure({ linkOnPaste: false }),
      ReferenceEntityMentionMark,
      PastedHtml,
      EscapeKey,
      CaretMargins,
      CaretParagraph,
      DragToOtherField,
      SelectedBlock,
    ],
  });

export const cleanPastedReference = (html: string): string =>
  cleanPastedField(html, (pasted) => sanitizeReferenceHtml(pasted));

/** Each line of a plain text becomes a paragraph. */
export const referenceContentToHtml = (
  content: string,
  format: ReferenceContent['format'] = 'plain',
): string =>
  format === 'html'
    ? sanitizeReferenceHtml(content, true)
    : content
        .split(/\r\n|\r|\n/)
        .map((line) => `<p>${escapeText(line)}</p>`)
        .join('');

export const loadReference = (editor: Editor, { value, format }: ReferenceContent): void =>
  loadHtml(editor, referenceContentToHtml(value, format));

/** The editor's text as HTML, sanitized as in a save, so that it is the same as the saved text. */
export const readReference = (editor: Editor): string =>
  sanitizeReferenceHtml(serializeRichTextHtml(editor), true);
