/** Plain text as document HTML. */
import { escapeHtml } from './xml';

export { escapeHtml };

const lineFeedsOnly = (text: string): string => text.replace(/\r\n?/g, '\n');

/** What a plain field holds, as one paragraph that keeps every line where it was. */
export const richTextInputToHtml = (value: string, format: 'html' | 'plain'): string =>
  format === 'html' ? value : `<p>${escapeHtml(lineFeedsOnly(value)).replaceAll('\n', '<br>')}</p>`;

/** An assistant's answer: blank lines part the paragraphs. Blank text gives the empty text. */
export const textToHtml = (text: string): string =>
  lineFeedsOnly(text)
    .split(/\n{2,}/)
    .map((paragraph) => paragraph.trim())
    .filter((paragraph) => paragraph !== '')
    .map((paragraph) => `<p>${escapeHtml(paragraph).replaceAll('\n', '<br>')}</p>`)
    .join('');
