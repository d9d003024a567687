import { Readable } from 'node:stream';
import type JSZip from 'jszip';
import { isTooLong, TOO_LONG } from './longestText';

/** Blanks and the marks around them show nothing. */
const EMPTY_PARAGRAPHS = /(?:<p>(?:\s|<\/?(?!(?:br|img|p)\b)[^>]+>)*<\/p>)+/g;
/** What stands in the place of empty paragraphs. */
export const BLANK_LINE = '<p><br></p>';

/**
 * The HTML of a Word document; `styles` says what becomes of its own styles and breaks, in the converter's language. Its
 * pictures have no source: that there are any is all that counts.
 */
export async function readWordFile(data: Buffer, styles: readonly string[] = []): Promise<string> {
  const { default: mammoth } = await import('mammoth'); // slow to load, and rarely needed
  const { buffer, styles: ownStyles } = await withPlainText(data);
  const { value } = await mammoth.convertToHtml(
    { buffer },
    {
      // Manuscripts underline what is to be printed in italics.
      styleMap: ['u => em', `highlight[color='${HIDDEN}'] => !`, ...styles],
      transformDocument: (document) => withStyles(document, ownStyles),
      // A document may bring rules of its own, which can write any element.
      includeEmbeddedStyleMap: false,
      externalFileAccess: false,
      ignoreEmptyParagraphs: false,
      convertImage: mammoth.images.imgElement(async () => ({ src: '' })),
    },
  );
  return (
    value
      // The notes come behind the text, each with an arrow that no longer leads back.
      .replace(/ ?<a href="#(?:foot|end)note-ref-\d+">↑<\/a>/g, '')
      .replace(/(<li id="(?:foot|end)note-\d+"><p>)\s+/g, '$1')
      .replace(EMPTY_PARAGRAPHS, BLANK_LINE)
  );
}

/** The converter drops what stands in these, though it is text like any other. */
const HOLDERS = /<\/?w:(?:fldSimple|dir|bdo|ruby|rubyBase)\b[^<>]*>/g;
const READING_AIDS = /<w:(rt|rubyPr)\b(?:(?!<w:\1\b).)*?<\/w:\1>/gs;
/** Where a paragraph stood before it was moved. */
const MOVED = /(<\/?w:)moveFrom\b/g;

/** The converter knows nothing of hidden text, but it tells how a text is highlighted. */
const HIDDEN = 'hidden';
const VANISH = /<w:vanish\b(?! w:val="(?:0|false|off)")[^<>]*>/g;

async function withPlainText(data: Buffer): Promise<{ buffer: Buffer; styles: Styles }> {
  const archive = await openTexts(data);
  for (const part of archive.file(/^word\/(?:document|footnotes|endnotes)\d*\.xml$/)) {
    const stored = await part.async('string');
    // Before the converter takes a minute and gigabytes for it.
    if (isTooLong(stored.replace(/<[^<>]*>/g, ''))) throw new Error(TOO_LONG);
    const text = stored
      .replace(READING_AIDS, '')
      .replace(HOLDERS, '')
      .replace(MOVED, '$1del')
      .replace(VANISH, `<w:highlight w:val="${HIDDEN}"/>`);
    archive.file(part.name, text);
  }
  return {
    buffer: await archive.generateAsync({ type: 'nodebuffer' }),
    styles: readStyles((await archive.file('word/styles.xml')?.async('string')) ?? ''),
  };
}

interface Styles {
  isHidden(id: string): boolean;
  /** 1 to 9 for a heading; 10 says that it is none. */
  levelOf(id: string): number | undefined;
}

/** What the converter doesn't know of them. Templates for novels have a "Chapter Title" that is based on a heading. */
function readStyles(xml: string): Styles {
  const styles = new Map(
    xml
      .split('<w:style ')
      .slice(1)
      .map((style) => [/w:styleId="([^"]+)"/.exec(style)?.[1] ?? '', style]),
  );
  const levelOf = (id: string, met: readonly string[] = []): number | undefined => {
    const style = styles.get(id) ?? '';
    const level = /<w:outlineLvl w:val="(\d)"/.exec(style)?.[1];
    if (level) return Number(level) + 1;
    const number = /<w:name w:val="heading (\d)"/i.exec(style)?.[1];
    if (number) return Number(number);
    const base = /<w:basedOn w:val="([^"]+)"/.exec(style)?.[1];
    return base && !met.includes(base) ? levelOf(base, [...met, base]) : undefined;
  };
  return { isHidden: (id) => (styles.get(id) ?? '').search(VANISH) >= 0, levelOf: (id) => levelOf(id) };
}

/** The text of the longest novels takes a tenth of it, with all that a word processor writes around. */
const MOST_BYTES = 256 * 2 ** 20;

/**
 * The texts of a Word document, unpacked and without its pictures: a few kilobytes can hold gigabytes, and the sizes and
 * the number of parts that a file states may be wrong.
 */
async function openTexts(data: Buffer): Promise<JSZip> {
  const { default: JSZip } = await import('jszip');
  const { files } = await JSZip.loadAsync(data);
  const texts = new JSZip();
  let size = 0;
  for (const file of Object.values(files)) {
    if (!/\.(?:xml|rels)$/i.test(file.name)) continue;
    const pieces: Buffer[] = [];
    for await (const piece of new Readable().wrap(file.nodeStream())) {
      pieces.push(piece);
      size += piece.length;
      if (size > MOST_BYTES) throw new Error(TOO_LONG);
    }
    texts.file(file.name, Buffer.concat(pieces));
  }
  return texts;
}

interface WordElement {
  type: string;
  styleId?: string | null;
  highlight?: string | null;
  children?: WordElement[];
}

/** A paragraph of nothing but hidden text goes with it: it would leave an empty line. */
function withStyles(element: WordElement, styles: Styles): WordElement {
  const isHidden = ({ type, styleId, highlight, children = [] }: WordElement): boolean =>
    highlight === HIDDEN ||
    styles.isHidden(styleId ?? '') ||
    (type === 'paragraph' &&
      children.some(isHidden) &&
      children.every((child) => !child.children?.length || isHidden(child)));
  const { type, styleId, children } = element;
  if (!children) return element;
  const level = type === 'paragraph' ? styles.levelOf(styleId ?? '') : undefined;
  return {
    ...element,
    ...(level !== undefined && level <= 6 && { styleId: `Heading${level}` }),
    children: children.filter((child) => !isHidden(child)).map((child) => withStyles(child, styles)),
  };
}
