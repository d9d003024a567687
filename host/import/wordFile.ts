import { Readable } from 'node:stream';
import type JSZip from 'jszip';
import { isTooLong, TOO_LONG } from './longestText';

/** One or more paragraphs that show nothing, although they may hold spaces and formatting. */
const EMPTY_PARAGRAPHS = /(?:<p>(?:\s|<\/?(?!(?:br|img|p)\b)[^>]+>)*<\/p>)+/g;
/** What `readWordFile` returns for one or more empty paragraphs in a row. */
export const BLANK_LINE = '<p><br></p>';

/**
 * Converts a Word document to HTML. `styles` are further rules of mammoth's style map. Images lose their source:
 * callers only need to know whether there are any.
 */
export async function readWordFile(data: Buffer, styles: readonly string[] = []): Promise<string> {
  const { default: mammoth } = await import('mammoth'); // slow to load, and rarely needed
  const { buffer, styles: ownStyles } = await withPlainText(data);
  const { value } = await mammoth.convertToHtml(
    { buffer },
    {
      // Underlining in a manuscript means italics in print.
      styleMap: ['u => em', `highlight[color='${HIDDEN}'] => !`, ...styles],
      transformDocument: (document) => withStyles(document, ownStyles),
      // A document can embed its own style map, which could produce any HTML element.
      includeEmbeddedStyleMap: false,
      externalFileAccess: false,
      ignoreEmptyParagraphs: false,
      convertImage: mammoth.images.imgElement(async () => ({ src: '' })),
    },
  );
  return (
    value
      // Each note ends with an arrow that links back to the text. Remove it, because imports keep no link targets.
      .replace(/ ?<a href="#(?:foot|end)note-ref-\d+">↑<\/a>/g, '')
      .replace(/(<li id="(?:foot|end)note-\d+"><p>)\s+/g, '$1')
      .replace(EMPTY_PARAGRAPHS, BLANK_LINE)
  );
}

/** Elements whose content mammoth drops, although it is normal text. Their tags are removed, the content stays. */
const WRAPPERS = /<\/?w:(?:fldSimple|dir|bdo|ruby|rubyBase)\b[^<>]*>/g;
const PHONETIC_GUIDES = /<w:(rt|rubyPr)\b(?:(?!<w:\1\b).)*?<\/w:\1>/gs;
/** The old position of text that was moved with tracked changes. It is treated as deleted. */
const MOVED = /(<\/?w:)moveFrom\b/g;

/** Marks the first letter of a chapter as a paragraph of its own. It joins the next one if its end counts as deleted. */
const DROP_CAP = /<w:framePr\b[^<>]* w:dropCap="(?:drop|margin)"[^<>]*>/g;

/** The highlight color that marks hidden text for removal. mammoth reads highlighting, but ignores `w:vanish`. */
const HIDDEN = 'hidden';
const VANISH = /<w:vanish\b(?! w:val="(?:0|false|off)")[^<>]*>/g;

async function withPlainText(data: Buffer): Promise<{ buffer: Buffer; styles: Styles }> {
  const archive = await openTexts(data);
  for (const part of archive.file(/^word\/(?:document|footnotes|endnotes)\d*\.xml$/)) {
    const stored = await part.async('string');
    // Check the length first: mammoth needs much time and memory for a long text.
    if (isTooLong(stored.replace(/<[^<>]*>/g, ''))) throw new Error(TOO_LONG);
    const text = stored
      .replace(PHONETIC_GUIDES, '')
      .replace(WRAPPERS, '')
      .replace(MOVED, '$1del')
      .replace(DROP_CAP, '<w:rPr><w:del/></w:rPr>')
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
  /** The heading level from 1 to 9. 10 means that the style is explicitly no heading. */
  levelOf(id: string): number | undefined;
}

/** Reads what mammoth ignores: a "Chapter Title" style may be based on a heading, and a style may hide its text. */
function readStyles(xml: string): Styles {
  const styles = new Map(
    xml
      .split('<w:style ')
      .slice(1)
      .map((style) => [/w:styleId="([^"]+)"/.exec(style)?.[1] ?? '', style]),
  );
  const levelOf = (id: string, seen: readonly string[] = []): number | undefined => {
    const style = styles.get(id) ?? '';
    const level = /<w:outlineLvl w:val="(\d)"/.exec(style)?.[1];
    if (level) return Number(level) + 1;
    const number = /<w:name w:val="heading (\d)"/i.exec(style)?.[1];
    if (number) return Number(number);
    const base = /<w:basedOn w:val="([^"]+)"/.exec(style)?.[1];
    return base && !seen.includes(base) ? levelOf(base, [...seen, base]) : undefined;
  };
  return { isHidden: (id) => (styles.get(id) ?? '').search(VANISH) >= 0, levelOf: (id) => levelOf(id) };
}

/** The limit for the unpacked XML files, in bytes. Those of a long novel have far less. */
const MOST_BYTES = 256 * 2 ** 20;

/**
 * Unpacks the XML files of a Word document, and stops at the limit: a zip bomb of a few kilobytes can hold gigabytes,
 * and the sizes that it states may be wrong.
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

/** Removes hidden text, with paragraphs of nothing else, and makes headings of paragraphs with a heading style. */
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
