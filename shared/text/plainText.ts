/** Converts plain text to the HTML of documents. */
import { escapeHtml } from './xml';

export { escapeHtml };

const lineFeedsOnly = (text: string): string => text.replace(/\r\n?/g, '\n');

/** Converts plain text to a single paragraph that keeps its line breaks. HTML is returned unchanged. */
export const richTextInputToHtml = (value: string, format: 'html' | 'plain'): string =>
  format === 'html' ? value : `<p>${escapeHtml(lineFeedsOnly(value)).replaceAll('\n', '<br>')}</p>`;

/** Converts plain text to paragraphs, which blank lines separate. Returns "" for a blank text. */
export const textToHtml = (text: string): string =>
  lineFeedsOnly(text)
    .split(/\n{2,}/)
    .map((paragraph) => paragraph.trim())
    .filter((paragraph) => paragraph !== '')
    .map((paragraph) => `<p>${escapeHtml(paragraph).replaceAll('\n', '<br>')}</p>`)
    .join('');
