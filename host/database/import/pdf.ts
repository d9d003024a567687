import { readFile } from 'node:fs/promises';
import { extractTextItems } from 'unpdf';
import { textToHtml } from './textHtml';

type TextItem = Awaited<ReturnType<typeof extractTextItems>>['items'][number][number];

/** The text of a PDF file. A file without text, such as a scanned one, gives an empty paragraph. */
export async function pdfToHtml(filePath: string): Promise<string> {
  const { items: pages } = await extractTextItems(new Uint8Array(await readFile(filePath)));
  const text = pages.map(readPage).join('\n\n').replaceAll('\0', '');
  return textToHtml(text, escapeMarkup) || '<p></p>';
}

const escapeMarkup = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;');

interface Line {
  text: string;
  x: number;
  y: number;
  size: number;
}

/** PDF files know lines, not paragraphs: one begins after more room than usual, or with an indented line. */
function readPage(items: TextItem[]): string {
  const lines = readLines(items);
  const steps = lines.map(({ y, size }, at) => Math.abs((lines[at - 1]?.y ?? y) - y) / size);
  const usualStep = Math.min(...steps.filter((step) => step >= 1));
  return lines
    .map(({ text, x, size }, at) => {
      const isIndented = x - (lines[at - 1]?.x ?? x) > size / 2;
      return isIndented || (steps[at] ?? 0) > usualStep * 1.25 ? `\n${text}` : text;
    })
    .join('\n');
}

function readLines(items: TextItem[]): Line[] {
  const lines: Line[] = [];
  let isOpen = false;
  for (const { str, x, y, fontSize, hasEOL } of items) {
    const line = isOpen ? lines.at(-1) : undefined;
    if (line) line.text += str;
    else if (str) lines.push({ text: str, x, y, size: fontSize || 1 });
    isOpen = !hasEOL && (isOpen || str !== '');
  }
  return lines.filter(({ text }) => text.trim());
}
