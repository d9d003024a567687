import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { EMPTY_LINE, htmlBlocks, type ImportBlock } from './htmlBlocks';
import { classify, NO_TEXT, type PreviewedPlan, planManuscriptImport } from './manuscriptPlan';
import { markdownBlocks } from './markdownBlocks';
import { withoutFrontMatter } from './textFile';
import { readWordFile } from './wordFile';

type ManuscriptFormat = 'docx' | 'md';

/** Whatever was wrong with a file, the author can only choose another one. */
export const UNREADABLE: Record<ManuscriptFormat, string> = {
  md: 'This Markdown file could not be read. Check the file and try again.',
  docx: 'This DOCX could not be read. Check the file and try again.',
};

export function formatOfFile(filePath: string): ManuscriptFormat {
  const extension = /\.[^.]*$/.exec(basename(filePath))?.[0].toLowerCase();
  if (extension === '.md') return 'md';
  if (extension === '.docx') return 'docx';
  throw new Error('Choose a DOCX or Markdown (.md) file.');
}

/** Reads a manuscript and plans what it would become. Nothing is written. */
export async function analyzeManuscriptFile(filePath: string): Promise<PreviewedPlan> {
  const format = formatOfFile(filePath);
  const name = basename(filePath).slice(0, -(format.length + 1));
  const sourceName = name.replace(/[-_]+/g, ' ').trim() || 'Imported Manuscript';
  try {
    const data = await readFile(filePath);
    return await (format === 'md' ? planMarkdown(sourceName, data) : planDocx(sourceName, data));
  } catch (cause) {
    if (cause instanceof Error && cause.message === NO_TEXT) throw cause;
    throw new Error(UNREADABLE[format], { cause });
  }
}

function planMarkdown(sourceName: string, data: Buffer): PreviewedPlan {
  // Another encoding would be imported with every accented letter destroyed.
  const text = withoutFrontMatter(new TextDecoder('utf-8', { fatal: true }).decode(data));
  const hasImages = /!\[[^\]]*\]\([^)]*\)|<img\b/i.test(text);
  return planManuscriptImport(sourceName, 'md', markdownBlocks(text), hasImages);
}

/** Blanks and the marks around them show nothing. */
const EMPTY_PARAGRAPHS = /(?:<p>(?:\s|<\/?(?!(?:br|img|p)\b)[^>]+>)*<\/p>)+/g;
/** A blank line, as `htmlBlocks` lets it through. */
const BLANK = '<p><br></p>';

async function planDocx(sourceName: string, data: Buffer): Promise<PreviewedPlan> {
  const html = await readWordFile(data, {
    styles: [
      "br[type='page'] => br[data-page-break='true']",
      // A table of contents names every chapter: each would come twice, the first time without its text.
      "p[style-name^='toc '] => !",
    ],
    keepEmptyParagraphs: true,
  });
  const blocks = withSceneGaps(htmlBlocks(html.replace(EMPTY_PARAGRAPHS, BLANK)));
  return planManuscriptImport(sourceName, 'docx', blocks, /<img\b/i.test(html));
}

/** Many authors part their scenes with a blank line. It stays, unless most paragraphs are set apart like that. */
function withSceneGaps(blocks: readonly ImportBlock[]): ImportBlock[] {
  const isProse = (block?: ImportBlock) =>
    block && !block.heading && !classify(block) && /[\p{L}\p{N}]/u.test(block.text);
  const isGap = ({ html }: ImportBlock, at: number) =>
    html === BLANK && isProse(blocks[at - 1]) && isProse(blocks[at + 1]);
  const isRare = blocks.filter(isGap).length * 3 < blocks.filter(isProse).length;
  return blocks
    .filter((block, at) => block.html !== BLANK || (isRare && isGap(block, at)))
    .map((block) => (block.html === BLANK ? EMPTY_LINE : block));
}
