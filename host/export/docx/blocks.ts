import { AlignmentType, HeadingLevel, type IParagraphOptions, Paragraph, TextRun } from 'docx';
import { pushAll } from '../../../shared/lists';
import {
  getBlockTextAlignment,
  parsePublicationHtml,
  wrapLooseText,
} from '../../../shared/publication/sanitise';
import {
  containsElement,
  directElementChildren,
  type HtmlElement,
  type HtmlNode,
  hasClass,
  isElement,
  textContent,
} from '../../../shared/text/tree';
import { itemParts } from '../listItems';
import { codeDocx, inlineDocx, linesDocx } from './inline';
import { type ImageResolver, imageRun, imageWidthPercent } from './pictures';

const HEADINGS = [
  HeadingLevel.HEADING_1,
  HeadingLevel.HEADING_2,
  HeadingLevel.HEADING_3,
  HeadingLevel.HEADING_4,
  HeadingLevel.HEADING_5,
  HeadingLevel.HEADING_6,
];
export const DEEPEST_LEVEL = 5;
/** The indent of the text in a list, in twips. */
export const listIndent = (level: number): number => 720 * (level + 1);

/** The state of a Word document while it is built. */
export class DocxBuildState {
  /** The next paragraph starts a new page. */
  nextParagraphPageBreak = false;
  /** The start numbers of ordered lists. Each needs a numbering definition of its own. */
  readonly listStarts = new Set([1]);
  #lists = 0;

  constructor(readonly resolveImage: ImageResolver) {}

  consumePageBreak(): boolean {
    const isDue = this.nextParagraphPageBreak;
    this.nextParagraphPageBreak = false;
    return isDue;
  }

  /** Returns the numbering for a new ordered list, which begins at `start` again. */
  newNumbering(start: number): { reference: string; instance: number } {
    this.listStarts.add(start);
    this.#lists++;
    return { reference: numberedReference(start), instance: this.#lists };
  }
}

export const BULLETS = 'lorewick-bullets';
export const numberedReference = (start: number): string =>
  start === 1 ? 'lorewick-numbered' : `lorewick-numbered-from-${start}`;

export const htmlToDocxParagraphs = (html: string, state: DocxBuildState): Promise<Paragraph[]> =>
  renderDocxBlocks(parsePublicationHtml(html), state);

/** Turns loose text between blocks into paragraphs, and makes a loose image a block of its own. */
function blocksOf(nodes: readonly HtmlNode[]): HtmlElement[] {
  const blocks: HtmlElement[] = [];
  let others: HtmlNode[] = [];
  const wrapOthers = () => pushAll(blocks, wrapLooseText(others).filter(isElement));
  for (const node of nodes)
    if (isElement(node) && node.name === 'img') {
      wrapOthers();
      blocks.push(node);
      others = [];
    } else others.push(node);
  wrapOthers();
  return blocks;
}

async function renderDocxBlocks(nodes: readonly HtmlNode[], state: DocxBuildState): Promise<Paragraph[]> {
  const paragraphs: Paragraph[] = [];
  for (const block of blocksOf(nodes)) pushAll(paragraphs, await blockDocx(block, state));
  return paragraphs;
}

async function blockDocx(element: HtmlElement, state: DocxBuildState): Promise<Paragraph[]> {
  const { name, children } = element;
  const { resolveImage } = state;
  if (hasClass(element, 'publication-page-break')) {
    state.nextParagraphPageBreak = true;
    return [];
  }
  const paragraph = (options: IParagraphOptions) => [
    new Paragraph({ ...options, pageBreakBefore: state.consumePageBreak() }),
  ];
  const alignment = getBlockTextAlignment(element.attributes.style);
  if (/^h[1-6]$/.test(name))
    return paragraph({
      heading: HEADINGS[Number(name[1]) - 1],
      alignment,
      spacing: { before: 180, after: 140 },
      keepNext: true,
      children: await inlineDocx(children, resolveImage, { bold: true }),
    });
  switch (name) {
    case 'p':
      if (hasClass(element, 'scene-break')) {
        const isEmpty = !textContent(element).trim();
        const text = isEmpty ? [new TextRun('* * *')] : await inlineDocx(children, resolveImage);
        return paragraph({ ...SEPARATOR, keepLines: true, children: text });
      }
      return paragraph({
        alignment,
        spacing: { after: 160 },
        children: await inlineDocx(children, resolveImage),
      });
    case 'blockquote':
      return paragraph({
        indent: { left: 720, right: 360 },
        spacing: { after: 160 },
        children: await linesDocx(stanzas(children), resolveImage, { italics: true }),
      });
    case 'ul':
    case 'ol':
      return listDocx(element, state);
    case 'figure':
      return figureDocx(element, state);
    case 'img':
      return paragraph({
        alignment: AlignmentType.CENTER,
        spacing: { before: 120, after: 160 },
        children: [await imageRun(element, resolveImage)],
      });
    case 'hr':
      return paragraph({ ...SEPARATOR, children: [new TextRun('* * *')] });
    case 'pre':
      return paragraph({ spacing: { after: 160 }, children: codeDocx(element) });
    default:
      return renderDocxBlocks(children, state);
  }
}

/** Adds an empty line after each paragraph of a quotation in which line breaks end the lines, as in a poem. */
const stanzas = (nodes: readonly HtmlNode[]): readonly HtmlNode[] =>
  containsElement(nodes, 'br')
    ? wrapLooseText(nodes).flatMap((stanza) => [stanza, { name: 'p', attributes: {}, children: [] }])
    : nodes;

const SEPARATOR: IParagraphOptions = {
  alignment: AlignmentType.CENTER,
  spacing: { before: 240, after: 240 },
};

async function figureDocx(figure: HtmlElement, state: DocxBuildState): Promise<Paragraph[]> {
  const [image] = directElementChildren(figure, 'img');
  const [caption] = directElementChildren(figure, 'figcaption');
  const hasCaption = caption !== undefined && textContent(caption).trim() !== '';
  const side = (['left', 'right'] as const).find((name) =>
    figure.attributes.class?.includes(`author-image-block--${name}`),
  );
  const paragraphs: Paragraph[] = [];
  if (image)
    paragraphs.push(
      new Paragraph({
        alignment: side ?? AlignmentType.CENTER,
        spacing: { before: 120, after: hasCaption ? 40 : 160 },
        keepNext: hasCaption,
        children: [await imageRun(image, state.resolveImage, imageWidthPercent(figure))],
        pageBreakBefore: state.consumePageBreak(),
      }),
    );
  if (hasCaption)
    paragraphs.push(
      new Paragraph({
        alignment: side ?? AlignmentType.CENTER,
        spacing: { after: 160 },
        children: await inlineDocx(caption.children, state.resolveImage, { italics: true }),
        pageBreakBefore: state.consumePageBreak(),
      }),
    );
  return paragraphs;
}

async function listDocx(list: HtmlElement, state: DocxBuildState, depth = 0): Promise<Paragraph[]> {
  const start = Math.max(1, Number.parseInt(list.attributes.start ?? '', 10) || 1);
  const numbering = list.name === 'ol' ? state.newNumbering(start) : { reference: BULLETS };
  const level = Math.min(depth, DEEPEST_LEVEL);
  const paragraphs: Paragraph[] = [];
  const parts = directElementChildren(list, 'li').flatMap((item) => [...itemParts(item).entries()]);
  for (const [index, part] of parts) {
    if (!Array.isArray(part)) {
      pushAll(paragraphs, await listDocx(part, state, depth + 1));
      continue;
    }
    const children = await linesDocx(part, state.resolveImage);
    if (index > 0 && children.length === 0) continue;
    paragraphs.push(
      new Paragraph({
        ...(index === 0 ? { numbering: { ...numbering, level } } : { indent: { left: listIndent(level) } }),
        spacing: { after: 80 },
        children,
        pageBreakBefore: state.consumePageBreak(),
      }),
    );
  }
  return paragraphs;
}
