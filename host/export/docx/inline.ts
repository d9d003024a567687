import { ExternalHyperlink, type IRunOptions, type ParagraphChild, TextRun } from 'docx';
import { pushAll } from '../../../shared/lists';
import { isBlock, wrapLooseText } from '../../../shared/publication/sanitise';
import { getEditorColorOption, isEditorColorId } from '../../../shared/text/editorColors';
import { normalizeEditorLinkHref } from '../../../shared/text/links';
import {
  classNames,
  type HtmlElement,
  type HtmlNode,
  isElement,
  textContent,
} from '../../../shared/text/tree';
import { removeIllegalCharacters } from '../../../shared/text/xml';
import { type ImageResolver, imageRun, imageWidthPercent } from './pictures';

type DocxRunFormat = Pick<
  IRunOptions,
  'bold' | 'italics' | 'underline' | 'strike' | 'font' | 'subScript' | 'superScript' | 'color' | 'shading'
>;

const CODE: DocxRunFormat = { font: 'Courier New' };

const FORMATS: Record<string, DocxRunFormat> = {
  strong: { bold: true },
  b: { bold: true },
  em: { italics: true },
  i: { italics: true },
  u: { underline: { type: 'single' } },
  s: { strike: true },
  strike: { strike: true },
  del: { strike: true },
  code: CODE,
  sub: { subScript: true },
  sup: { superScript: true },
};

const COLOR_CLASS = /^editor-(text-color|highlight)--(.+)$/;

function colorFormat(className: string): DocxRunFormat {
  const [, kind, id = ''] = COLOR_CLASS.exec(className) ?? [];
  if (!isEditorColorId(id)) return {};
  const { exportText, exportHighlight } = getEditorColorOption(id);
  return kind === 'highlight'
    ? { shading: { type: 'clear', fill: exportHighlight.slice(1), color: 'auto' } }
    : { color: exportText.slice(1) };
}

const inlineFormatForElement = (element: HtmlElement, format: DocxRunFormat): DocxRunFormat =>
  Object.assign({}, format, FORMATS[element.name], ...classNames(element).map(colorFormat));

const lineBreak = (lines = 1): TextRun => new TextRun({ break: lines });

export async function inlineDocx(
  nodes: readonly HtmlNode[],
  resolveImage: ImageResolver,
  format: DocxRunFormat = {},
  widthPercent = 100,
): Promise<ParagraphChild[]> {
  const runs: ParagraphChild[] = [];
  for (const node of nodes) {
    if (!isElement(node))
      pushAll(runs, node ? [new TextRun({ ...format, text: removeIllegalCharacters(node) })] : []);
    else if (node.name === 'br') runs.push(lineBreak());
    else if (node.name === 'img') runs.push(await imageRun(node, resolveImage, widthPercent));
    else {
      const children = await inlineDocx(node.children, resolveImage, inlineFormatForElement(node, format));
      const link = node.name === 'a' && normalizeEditorLinkHref(node.attributes.href ?? '');
      pushAll(runs, link && children.length ? [new ExternalHyperlink({ link, children })] : children);
    }
  }
  return runs;
}

/** Returns one run for each line of code, because Word shows a newline within a run as a space. */
export const codeDocx = (element: HtmlElement, format: DocxRunFormat = {}): TextRun[] =>
  textContent(element)
    .replace(/\n$/, '')
    .split('\n')
    .map((text, index) => new TextRun({ ...format, ...CODE, text, ...(index > 0 && { break: 1 }) }));

/** The content of a block within a paragraph. There, separators, bullets and numbers become text. */
function contentInLine({ name, attributes, children }: HtmlElement): HtmlNode[] {
  if (name === 'hr') return ['* * *'];
  if (name !== 'ul' && name !== 'ol') return children;
  return children.filter(isElement).map((item, index) => {
    const marker = name === 'ol' ? `${(Number(attributes.start) || 1) + index}. ` : '• ';
    const [first, ...others] = wrapLooseText(item.children).filter(isElement);
    return first
      ? { ...item, children: [{ ...first, children: [marker, ...first.children] }, ...others] }
      : item;
  });
}

/** Joins several blocks to one paragraph, with a line break between them. An empty line replaces empty blocks. */
export async function linesDocx(
  nodes: readonly HtmlNode[],
  resolveImage: ImageResolver,
  format: DocxRunFormat = {},
  widthPercent = 100,
): Promise<ParagraphChild[]> {
  const runs: ParagraphChild[] = [];
  let isApart = false;
  for (const block of wrapLooseText(nodes).filter(isElement)) {
    const write = block.children.some(isBlock) ? linesDocx : inlineDocx;
    const children = contentInLine(block);
    const width = block.name === 'figure' ? imageWidthPercent(block) : widthPercent;
    const line =
      block.name === 'pre' ? codeDocx(block, format) : await write(children, resolveImage, format, width);
    if (line.length > 0) pushAll(runs, runs.length > 0 ? [lineBreak(isApart ? 2 : 1), ...line] : line);
    isApart = line.length === 0;
  }
  return runs;
}
