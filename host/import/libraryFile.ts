import { basename, extname } from 'node:path';
import { docxToHtml } from './docx';
import { pdfToHtml } from './pdf';
import { readTextFile, withoutFrontMatter } from './textFile';
import { markdownToHtml, textToHtml } from './textHtml';

interface FileKind {
  sourceType: string;
  toHtml(filePath: string): Promise<string>;
  /** What the author can do about a file that cannot be read. */
  advice: string;
}

const NO_TEXT = 'Save it as UTF-8 text and try again.';
const notA = (kind: string) => `It is damaged, protected by a password, or no ${kind}.`;

const fromText = (toHtml: (text: string) => string) => async (filePath: string) =>
  toHtml(await readTextFile(filePath));

const FILE_KINDS: ReadonlyMap<string, FileKind> = new Map([
  [
    '.md',
    {
      sourceType: 'markdown',
      toHtml: fromText((text) => markdownToHtml(withoutFrontMatter(text))),
      advice: NO_TEXT,
    },
  ],
  ['.txt', { sourceType: 'text', toHtml: fromText(textToHtml), advice: NO_TEXT }],
  ['.docx', { sourceType: 'docx', toHtml: docxToHtml, advice: notA('Word document') }],
  ['.pdf', { sourceType: 'pdf', toHtml: pdfToHtml, advice: notA('PDF file') }],
]);

export interface ConvertedFile {
  filePath: string;
  extension: string;
  sourceType: string;
  content: string;
}

export const unreadable = (filePath: string, advice = ''): string =>
  `"${basename(filePath)}" could not be imported. ${advice}`.trim();

/** A file as the text of a library document; null for one of another kind. */
export async function convertFile(filePath: string): Promise<ConvertedFile | null> {
  const extension = extname(filePath).toLowerCase();
  const kind = FILE_KINDS.get(extension);
  if (!kind) return null;
  try {
    return { filePath, extension, sourceType: kind.sourceType, content: await kind.toHtml(filePath) };
  } catch (cause) {
    if (cause instanceof Error && 'syscall' in cause) throw cause; // the file system says it better
    throw new Error(unreadable(filePath, kind.advice), { cause });
  }
}
