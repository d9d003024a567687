import { Readable } from 'node:stream';
import type JSZip from 'jszip';
import { raiseNumber } from '../../shared/text/plainText';
import { isTooLong, TOO_LONG } from './longestText';

/** One or more paragraphs without text, although they may hold spaces, formatting and pictures. */
const EMPTY_PARAGRAPHS = /(?:<p>(?:\s|<\/?(?!(?:br|p)\b)[^>]+>)*<\/p>)+/g;
/** What `readWordFile` returns for one or more empty paragraphs in a row. */
export const BLANK_LINE = '<p><br></p>';
/** Replaces a picture between paragraphs, often the ornament between two scenes. Callers still see that there was one. */
const PICTURE_LINE = '<p><br><img></p>';

/** Chapters begin with a heading or on a new page. */
const CHAPTER_START = /(?=<h\d>|<br data-page-break)/;

/** Further rules of mammoth's style map for manuscripts. */
const MANUSCRIPT_STYLES = [
  "br[type='page'] => br[data-page-break='true']",
  // Drop the table of contents. It names every chapter, so each would be imported twice, first without its text.
  "p[style-name^='toc '] => !",
];

/** Stands for a page or column break: a blank, so that it doesn't count as text, but one that no author types. */
const NEXT_PAGE = '\u205f';

/** Converts a Word document to HTML. Images lose their source: callers only need to know whether there are any. */
export async function readWordFile(data: Buffer, isManuscript = false): Promise<string> {
  const { default: mammoth } = await import('mammoth'); // slow to load, and rarely needed
  const { buffer, styles: ownStyles } = await withPlainText(data, isManuscript);
  const { value } = await mammoth.convertToHtml(
    { buffer },
    {
      // Underlining in a manuscript means italics in print.
      styleMap: ['u => em', `highlight[color='${HIDDEN}'] => !`, ...(isManuscript ? MANUSCRIPT_STYLES : [])],
      transformDocument: (document) => withStyles(document, ownStyles),
      // A document can embed its own style map, which could produce any HTML element.
      includeEmbeddedStyleMap: false,
      externalFileAccess: false,
      ignoreEmptyParagraphs: false,
      convertImage: mammoth.images.imgElement(async () => ({ src: '' })),
    },
  );
  // Each note ends with an arrow that links back to the text. Remove it, because imports keep no link targets.
  const html = value
    .replace(/ ?<a href="#(?:foot|end)note-ref-\d+">↑<\/a>/g, '')
    .replace(/(<li id="(?:foot|end)note-\d+"><p>)\s+/g, '$1')
    .replace(/<sup>([^<]*)<\/sup>/g, (_, text) => raiseNumber(text))
    .replace(/(?<=[^\s<>])\u205f+(?=[^\s<>])/g, ' ')
    .replaceAll(NEXT_PAGE, '');
  return (
    withBlankLines(html)
      // mammoth begins each list with 1, also one that goes on below other text.
      .replace(/<ol><li>\ufdd0(\d+)\ufdd0/g, '<ol start="$1"><li>')
      .replace(/\ufdd0\d+\ufdd0/g, '')
  );
}

/**
 * Replaces empty paragraphs. If a single one is between most others, only several in a row separate scenes, except in a
 * chapter with few single ones: its author has typed it in another way.
 */
function withBlankLines(html: string): string {
  const isSingle = (empty: string) => !empty.includes('<p>', 1);
  const shareOfSingles = (text: string) =>
    (text.match(EMPTY_PARAGRAPHS)?.filter(isSingle).length ?? 0) / (text.match(/<p>/g)?.length ?? 1);
  const areUsual = shareOfSingles(html) > 1 / 4;
  const inChapter = (chapter: string) => {
    const areUsualHere = areUsual && shareOfSingles(chapter) > 1 / 6;
    return chapter.replace(EMPTY_PARAGRAPHS, (empty) => {
      if (empty.includes('<img')) return PICTURE_LINE;
      return areUsualHere && isSingle(empty) ? '' : BLANK_LINE;
    });
  };
  return html.split(CHAPTER_START).map(inChapter).join('');
}

/** Elements whose content mammoth drops, although it is normal text. Their tags are removed, the content stays. */
const WRAPPERS = /<\/?w:(?:fldSimple|dir|bdo|ruby|rubyBase)\b[^<>]*>/g;
const PHONETIC_GUIDES = /<w:(rt|rubyPr)\b(?:(?!<w:\1\b).)*?<\/w:\1>/gs;
/** The old position of text that was moved with tracked changes. It is treated as deleted. */
const MOVED = /(<\/?w:)moveFrom\b/g;

/** Marks the first letter of a chapter as a paragraph of its own. It joins the next one if its end counts as deleted. */
const DROP_CAP = /<w:framePr\b(?=[^<>]* w:dropCap="(?:drop|margin)")[^<>]*>/g;

/** A paragraph with a line below it: Word makes one of "***" and "---". It may show one below several such paragraphs. */
const ABOVE_LINE =
  /<w:pPr>(?:<w:pStyle w:val="([^"]*)"\/>)?(?:<w:[^<>]*\/>)*<w:pBdr><w:bottom w:val="(?!nil|none)[^<>]*><\/w:pBdr>(?:(?!<\/w:p>|<w:pBdr>).)*<\/w:p>(?!<w:p\b[^<>]*><w:pPr>(?:<w:[^<>]*\/>)*<w:pBdr>)/gs;
/** An inserted line. */
const LINE = /<v:rect\b(?=[^<>]* o:hr="t")/g;
const SCENE_BREAK = '<w:r><w:t>* * *</w:t></w:r>';

/** A diagram or chart, with the id of its file. mammoth ignores it, so a picture stands in for it. */
const DIAGRAM = /<(?:dgm:relIds|c:chart)\b[^<>]* r:(?:dm|id)=("[^"]*")[^<>]*>/g;
const PICTURE =
  '<pic:pic xmlns:pic="http://schemas.openxmlformats.org/drawingml/2006/picture"><pic:blipFill><a:blip r:embed=$1/></pic:blipFill></pic:pic>';

/** The highlight color that marks hidden text for removal. mammoth reads highlighting, but ignores `w:vanish`. */
const HIDDEN = 'hidden';
const VANISH = /<w:vanish\b(?! w:val="(?:0|false|off)")[^<>]*>/g;
const ITALIC = /<w:i\b(?! w:val="(?:0|false|off)")[^<>]*>/;
/** The font size that marks words set upright within the italics of a style. mammoth reads no difference from others. */
const UPRIGHT_SIZE = 0.5;
const UPRIGHT = /<w:i w:val="(?:0|false|off)"\/>/g;

/** Names the list of a paragraph in its indentation. mammoth passes that on, but not the list. */
const LIST_ITEM = /<w:numPr><w:ilvl w:val="0"[^<>]*><w:numId w:val="(\d+)"/g;

/** The mark of a paragraph whose end was deleted with tracked changes. */
const DELETED_END = /(<w:rPr>(?:<w:ins\b[^<>]*>)?)<w:del\b[^<>]*>(?:<\/w:del>)?/;
const DELETED_TEXT = /<w:del\b[^<>]*><w:r\b.*?<\/w:del>/gs;
const CONTENT = /<w:(?:t|br|sym|drawing|pict|object|fldChar|footnoteReference|endnoteReference|pBdr)\b/;

/**
 * Removes empty paragraphs that tracked changes join to text above. mammoth would give that text their style: a title
 * above a deleted empty line would be no heading, and the text above a deleted title would be one.
 */
function withoutJoinedLines(text: string): string {
  const hasContent = (paragraph: string) => CONTENT.test(paragraph.replace(DELETED_TEXT, ''));
  const kept: string[] = [];
  for (const paragraph of text.replace(/<w:p\b([^<>]*)\/>/g, '<w:p$1></w:p>').split('</w:p>')) {
    const above = kept.at(-1) ?? '';
    const isJoined = DELETED_END.test(above) && hasContent(above);
    if (!isJoined || !/^<w:p\b/.test(paragraph) || hasContent(paragraph)) kept.push(paragraph);
    else if (!DELETED_END.test(paragraph)) kept[kept.length - 1] = above.replace(DELETED_END, '$1');
  }
  return kept.join('</w:p>');
}

async function withPlainText(
  data: Buffer,
  isManuscript: boolean,
): Promise<{ buffer: Buffer; styles: Styles }> {
  const archive = await openTexts(data);
  // Files of Word on the web may have a "styles2.xml" and a "numbering2.xml".
  const [styleFile] = archive.file(/^word\/styles\d*\.xml$/);
  const [listFile] = archive.file(/^word\/numbering\d*\.xml$/);
  const styles = readStyles((await styleFile?.async('string')) ?? '');
  for (const part of archive.file(/^word\/(?:document|footnotes|endnotes)\d*\.xml$/)) {
    const stored = await part.async('string');
    // Check the length first: mammoth needs much time and memory for a long text.
    if (isTooLong(stored.replace(/<[^<>]*>/g, ''))) throw new Error(TOO_LONG);
    const text = withoutJoinedLines(stored.replace(MOVED, '$1del'))
      .replace(PHONETIC_GUIDES, '')
      .replace(WRAPPERS, '')
      .replace(LINE, `${SCENE_BREAK}$&`)
      .replace(DIAGRAM, PICTURE)
      .replace(ABOVE_LINE, (paragraph, style = '') =>
        styles.levelOf(style) ? paragraph : `${paragraph}<w:p>${SCENE_BREAK}</w:p>`,
      )
      .replace(DROP_CAP, '<w:rPr><w:del/></w:rPr>')
      .replace(UPRIGHT, `<w:sz w:val="${UPRIGHT_SIZE * 2}"/>`)
      .replace(VANISH, `<w:highlight w:val="${HIDDEN}"/>`)
      .replace(LIST_ITEM, '<w:ind w:hanging="list $1"/>$&');
    archive.file(part.name, text);
  }
  const lists = withNamedLevels((await listFile?.async('string')) ?? '');
  if (listFile) archive.file(listFile.name, lists);
  return {
    buffer: await archive.generateAsync({ type: 'nodebuffer' }),
    styles: { ...styles, labelOf: readLabels(lists), isManuscript },
  };
}

/** Gives each level of a list the name of a style. mammoth passes that on, but not the level's label. */
const withNamedLevels = (lists: string): string =>
  lists
    .split('<w:lvl ')
    .map((level, at) =>
      at === 0 || level.includes('<w:pStyle ')
        ? level
        : level.replace('>', `><w:pStyle w:val="level ${at}"/>`),
    )
    .join('<w:lvl ');

/** Matches a list that uses the numbers of another one, but begins anew. */
const RESTART =
  /<w:num w:numId="(\d+)"[^<>]*><w:abstractNumId [^<>]*><w:lvlOverride w:ilvl="0"><w:startOverride w:val="(\d+)"/g;

/** Reads what Word itself writes before the paragraphs of lists and numbered headings: a dash, for example, or "3". */
function readLabels(lists: string): Styles['labelOf'] {
  const counts = new Map<string, number>();
  const labels = new Map(
    lists.split('<w:lvl ').map((level) => {
      const [, name = ''] = /<w:pStyle w:val="([^"]+)"/.exec(level) ?? [];
      const [, label = ''] = /<w:lvlText w:val="([^"]*)"/.exec(level) ?? [];
      counts.set(name, Number(/<w:start w:val="(\d+)"/.exec(level)?.[1] ?? 1) - 1);
      // LibreOffice writes its dashes with the font "Symbol".
      return [name, level.includes('<w:numFmt w:val="none"') ? '' : label.replace('\uf02d', '–')];
    }),
  );
  const restarts = new Map(
    [...lists.matchAll(RESTART)].map(([, id, first]) => [`list ${id}`, Number(first)]),
  );
  return (name, list) => {
    const label = labels.get(name) ?? '';
    const count = restarts.get(list ?? '') ?? (counts.get(name) ?? 0) + 1;
    restarts.delete(list ?? '');
    counts.set(name, count);
    return label.includes('%') ? String(count) : label;
  };
}

interface Styles {
  isManuscript: boolean;
  /** Counts a paragraph of this level of a list, and returns its number or bullet. `list` may begin anew. */
  labelOf(level: string, list?: string): string;
  isHidden(id: string): boolean;
  isItalic(id: string): boolean;
  /** The heading level from 1 to 9. 10 means that the style is explicitly no heading. */
  levelOf(id: string): number | undefined;
}

/** Reads what mammoth ignores: styles based on headings, as "Chapter Title" may be, hidden ones and italic ones. */
function readStyles(xml: string): Pick<Styles, 'isHidden' | 'isItalic' | 'levelOf'> {
  const styles = new Map(
    xml
      .split('<w:style ')
      .slice(1)
      .map((style) => [/w:styleId="([^"]+)"/.exec(style)?.[1] ?? '', style]),
  );
  /** A style, followed by those that it is based on. */
  const withBases = (id: string, found: readonly string[] = []): readonly string[] => {
    const style = styles.get(id);
    if (!style || found.includes(style)) return found;
    return withBases(/<w:basedOn w:val="([^"]+)"/.exec(style)?.[1] ?? '', [...found, style]);
  };
  const levelOf = (id: string): number | undefined => {
    for (const style of withBases(id)) {
      const level = /<w:outlineLvl w:val="(\d)"/.exec(style)?.[1];
      if (level) return Number(level) + 1;
      const number = /<w:name w:val="heading (\d)"/i.exec(style)?.[1];
      if (number) return Number(number);
    }
    return undefined;
  };
  return {
    isHidden: (id) => (styles.get(id) ?? '').search(VANISH) >= 0,
    isItalic: (id) => ITALIC.test(withBases(id).find((style) => /<w:i\b/.test(style)) ?? ''),
    levelOf,
  };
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

/** Whether a Word document has comments, which `readWordFile` leaves out. */
export async function hasComments(data: Buffer): Promise<boolean> {
  const [file] = (await openTexts(data)).file(/^word\/comments\d*\.xml$/);
  return ((await file?.async('string')) ?? '').includes('<w:comment ');
}

interface WordElement {
  type: string;
  styleId?: string | null;
  highlight?: string | null;
  fontSize?: number | null;
  numbering?: { level: string; paragraphStyleId?: string } | null;
  indent?: { hanging?: string };
  value?: string;
  checked?: boolean;
  breakType?: string;
  children?: WordElement[];
}

const hasText = ({ value, children = [] }: WordElement): boolean => !!value?.trim() || children.some(hasText);

/** Removes hidden text, with paragraphs of nothing else, and applies the styles of headings and of text in italics. */
function withStyles(element: WordElement, styles: Styles, isInItalics = false): WordElement {
  const isHidden = ({ type, styleId, highlight, children = [] }: WordElement): boolean =>
    highlight === HIDDEN ||
    styles.isHidden(styleId ?? '') ||
    (type === 'paragraph' &&
      children.some(isHidden) &&
      children.every((child) => !child.children?.length || isHidden(child)));
  const { type, styleId, numbering, children } = element;
  // As Word shows it. Callers would drop the form field that mammoth makes of it.
  if (type === 'checkbox') return { type: 'text', value: element.checked ? '☒' : '☐' };
  // mammoth would join the words around a page or column break. In a manuscript, a new page may begin a chapter.
  if (
    type === 'break' &&
    element.breakType !== 'line' &&
    !(styles.isManuscript && element.breakType === 'page')
  )
    return { type: 'text', value: NEXT_PAGE };
  if (!children) return element;
  const level = type === 'paragraph' ? styles.levelOf(styleId ?? '') : undefined;
  const isHeading = level !== undefined && level <= 6;
  const isStyled = !isHeading && type !== 'table' && styles.isItalic(styleId ?? '');
  // Within italics, Word shows an emphasized word upright.
  const isItalic = element.fontSize !== UPRIGHT_SIZE && isInItalics !== isStyled;
  const shown = children
    .filter((child) => !isHidden(child))
    .map((child) => withStyles(child, styles, isItalic));
  const label = styles.labelOf(numbering?.paragraphStyleId ?? '', element.indent?.hanging);
  // Word makes a list of a dialogue whose lines begin with "- ".
  const isDialogue = styles.isManuscript && numbering?.level === '0' && /^[-‐–—―]$/.test(label);
  // A heading that is only a number would vanish, and with it the beginning of a chapter.
  const isLabel = isHeading && /^\d/.test(label) && !shown.some(hasText);
  // `readWordFile` replaces the number of a paragraph that begins a list, and removes the others.
  const isItem = !isHeading && /^\d+$/.test(label) && numbering?.level === '0' && label !== '1';
  return {
    ...element,
    ...(isHeading && { styleId: `Heading${level}` }),
    ...(type === 'run' && isItalic && { isItalic }),
    ...(isDialogue && { numbering: null }),
    children: [
      ...(isDialogue || isLabel ? [{ type: 'text', value: `${label} ` }] : []),
      ...(isItem ? [{ type: 'text', value: `\ufdd0${label}\ufdd0` }] : []),
      ...shown,
    ],
  };
}
