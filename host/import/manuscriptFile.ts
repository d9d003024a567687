import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { requireReadableZip } from './archive';
import { htmlBlocks, type ImportBlock } from './htmlBlocks';
import { classify, NO_TEXT, type PreviewedPlan, planManuscriptImport } from './manuscriptPlan';
import { markdownBlocks } from './markdownBlocks';

export type ManuscriptFormat = 'docx' | 'md';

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
  const text = new TextDecoder('utf-8', { fatal: true }).decode(data);
  const hasImages = /!\[[^\]]*\]\([^)]*\)|<img\b/i.test(text);
  return planManuscriptImport(sourceName, 'md', markdownBlocks(text), hasImages);
}

/** A blank line, as `htmlBlocks` lets it through. */
const BLANK = '<p><br></p>';

async function planDocx(sourceName: string, data: Buffer): Promise<PreviewedPlan> {
  requireReadableZip(data);
  const { default: mammoth } = await import('mammoth'); // slow to load, and rarely needed
  const { value: html } = await mammoth.convertToHtml(
    { buffer: data },
    {
      styleMap: [
        "br[type='page'] => br[data-page-break='true']",
        'u => u',
        // A table of contents names every chapter: each would come twice, the first time without its text.
        "p[style-name^='toc '] => !",
      ],
      // A document may bring rules of its own, which can write any element.
      includeEmbeddedStyleMap: false,
      externalFileAccess: false,
      ignoreEmptyParagraphs: false,
      // That there are images is all that counts; their data would make the text many times as long.
      convertImage: mammoth.images.imgElement(async () => ({ src: '' })),
    },
  );
  const text = html
    // The notes come behind the text, each with an arrow that no longer leads back.
    .replace(/ ?<a href="#(?:foot|end)note-ref-\d+">↑<\/a>/g, '')
    .replace(/(<li id="(?:foot|end)note-\d+"><p>) +/g, '$1')
    .replace(/(?:<p><\/p>)+/g, BLANK);
  return planManuscriptImport(sourceName, 'docx', withSceneGaps(htmlBlocks(text)), /<img\b/i.test(html));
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
    .map((block) => (block.html === BLANK ? { html: '<p></p>', text: '' } : block));
}
