/** Sanitizes the HTML of documents for previews and exports of books. The result is valid XHTML. */
import { pushAll } from '../lists';
import { normalizeAuthorImageBlocksInHtml } from '../text/authorImage';
import { editorColorOptions } from '../text/editorColors';
import { parseHtmlFragment } from '../text/htmlFragment';
import { normalizeEditorLinkHref } from '../text/links';
import {
  classNames,
  containsElement,
  type HtmlElement,
  type HtmlNode,
  isElement,
  isSceneBreak,
  textContent,
} from '../text/tree';

/** Parses and sanitizes the HTML of a document. */
export const parsePublicationHtml = (html: string): HtmlNode[] =>
  placeChildren('div', keepIndents(sanitizeNodes(parseHtmlFragment(normalizeAuthorImageBlocksInHtml(html)))));

/** Elements that are removed with their content. */
const droppedElements: ReadonlySet<string> = new Set(
  'button embed form iframe input object option script select style textarea'.split(' '),
);

/** Elements that are kept. All others are replaced by their content. */
const publicationElements: ReadonlySet<string> = new Set(
  (
    'a b blockquote br code del div em figcaption figure h1 h2 h3 h4 h5 h6 hr i img li ol p pre s span strike ' +
    'strong sub sup u ul'
  ).split(' '),
);

/** Blocks that may contain only text and inline elements. */
const TEXT_BLOCKS: ReadonlySet<string> = new Set(['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'pre']);
const BLOCKS: ReadonlySet<string> = new Set([
  ...TEXT_BLOCKS,
  ...['blockquote', 'div', 'figcaption', 'figure', 'hr', 'li', 'ol', 'ul'],
]);
/** Blocks that become paragraphs, so that their texts don't run together: table cells, for example. */
const FOREIGN_BLOCKS: ReadonlySet<string> = new Set(
  (
    'address article aside caption center dd details dialog dir dl dt fieldset footer header hgroup legend main ' +
    'menu nav search section summary table tbody td tfoot th thead tr'
  ).split(' '),
);

export const isBlock = (node: HtmlNode): boolean => isElement(node) && BLOCKS.has(node.name);

/**
 * Makes the spaces that indent lines non-breaking, because HTML would collapse them, and wide gaps within lines too. Only
 * for paragraphs with several lines, such as verses: in other texts, the book's design determines the indent.
 */
function keepIndents(nodes: readonly HtmlNode[]): HtmlNode[] {
  let isVerse = false;
  let isLineStart = false;
  const visit = (node: HtmlNode): HtmlNode => {
    if (isElement(node)) {
      if (isBlock(node)) isVerse = node.name === 'p' && hasSeveralLines(node.children);
      if (node.name === 'br' || isBlock(node)) isLineStart = node.name === 'br' || isVerse;
      return { ...node, children: node.children.map(visit) };
    }
    const text = isLineStart ? node.replace(/^ +/, (blanks) => '\u00a0'.repeat(blanks.length)) : node;
    isLineStart &&= text === '';
    return isVerse
      ? text.replace(/(?<=\S) {3,}(?=\S)/g, (gap) => `${'\u00a0'.repeat(gap.length - 1)} `)
      : text;
  };
  return nodes.map(visit);
}

/** A line break at the end begins no other line. Formatting may enclose all lines, so their last element is searched too. */
const hasSeveralLines = (children: readonly HtmlNode[]): boolean =>
  containsElement(children.slice(0, -1), 'br') ||
  children.slice(-1).some((last) => isElement(last) && hasSeveralLines(last.children));

const sanitizeNodes = (nodes: readonly HtmlNode[]): HtmlNode[] => nodes.flatMap(sanitizeNode);

function sanitizeNode(node: HtmlNode): HtmlNode[] {
  if (!isElement(node)) return [node];
  if (droppedElements.has(node.name)) return [];
  const attributes = sanitizeElementAttributes(node, isSceneBreak(node));
  if (node.name === 'div' && node.attributes['data-page-break'] === 'true')
    return [{ ...node, attributes: { ...attributes, class: 'publication-page-break' }, children: [] }];
  const children = sanitizeNodes(node.children);
  if (FOREIGN_BLOCKS.has(node.name)) return wrapLooseText(children);
  if (isEditorMark(node) || !publicationElements.has(node.name)) return children;
  // XHTML has no "strike".
  return placeElement({ name: node.name === 'strike' ? 's' : node.name, attributes, children });
}

const isEditorMark = (element: HtmlElement): boolean =>
  element.name === 'span' &&
  ('data-entity-mention' in element.attributes ||
    'data-comment-id' in element.attributes ||
    classNames(element).includes('editor-comment'));

/** Makes the nesting valid: an element with children that it may not contain is split, or replaced by them. */
function placeElement(element: HtmlElement): HtmlNode[] {
  const { name, children } = element;
  if (!BLOCKS.has(name)) return children.some(isBlock) ? children : [element];
  if (name === 'figure') return placeFigure(element);
  if (!TEXT_BLOCKS.has(name)) return [{ ...element, children: placeChildren(name, children) }];
  if (!children.some(isBlock)) return [isEmptyLine(element) ? { ...element, children: [] } : element];
  return wrapLoose(children, element).flatMap((child) =>
    isElement(child) && ['p', 'div'].includes(child.name)
      ? placeElement({ ...element, children: child.children })
      : [child],
  );
}

/** A line with only spaces looks empty in the editor. Books would show no line at all, unless it really is empty. */
const isEmptyLine = ({ name, children }: HtmlElement): boolean =>
  name === 'p' && children.every(isBlank) && !containsElement(children, 'br');

const isCaption = (node: HtmlNode | undefined): boolean =>
  node !== undefined && isElement(node) && node.name === 'figcaption';

/** A figure may have one caption, as its first or last child. Children that break this rule are moved behind it. */
function placeFigure(figure: HtmlElement): HtmlNode[] {
  const children = placeChildren('figure', figure.children).filter(
    (child) => isElement(child) || !isBlank(child),
  );
  const next = children.findIndex((child, index) => index > 0 && isCaption(child));
  if (next < 0) return [{ ...figure, children }];
  const end = isCaption(children[0]) ? next : next + 1;
  return [{ ...figure, children: children.slice(0, end) }, ...children.slice(end)];
}

function placeChildren(parent: string, children: HtmlNode[]): HtmlNode[] {
  if (parent === 'ul' || parent === 'ol') return placeItems(parent, children);
  return children.flatMap((child) => {
    const isStray =
      isElement(child) && (child.name === 'li' || (child.name === 'figcaption' && parent !== 'figure'));
    return isStray ? wrapLooseText(child.children) : [child];
  });
}

/** A list may contain only items. Everything else in it, usually a nested list, is moved into the item before. */
function placeItems(list: 'ul' | 'ol', children: HtmlNode[]): HtmlNode[] {
  const items: HtmlElement[] = [];
  for (const child of children) {
    if (isElement(child) && child.name === 'li') {
      const { value, ...attributes } = child.attributes;
      const kept = list === 'ol' ? child.attributes : attributes;
      items.push({ ...child, attributes: kept, children: [...child.children] });
    } else if (!isBlank(child)) {
      const before = items.at(-1) ?? { name: 'li', attributes: {}, children: [] };
      if (items.length === 0) items.push(before);
      pushAll(before.children, placeChildren('li', [child]));
    }
  }
  return items;
}

const isBlank = (node: HtmlNode): boolean => !textContent(node).trim() && !containsElement([node], 'img');

/** Wraps text and inline elements in paragraphs, so that all nodes are blocks. */
export const wrapLooseText = (nodes: readonly HtmlNode[]): HtmlNode[] =>
  wrapLoose(nodes, { name: 'p', attributes: {}, children: [] });

function wrapLoose(nodes: readonly HtmlNode[], wrapper: HtmlElement): HtmlNode[] {
  const result: HtmlNode[] = [];
  let loose: HtmlNode[] = [];
  const close = () => {
    if (!loose.every(isBlank)) result.push({ ...wrapper, children: loose });
    loose = [];
  };
  for (const node of nodes) {
    if (!isBlock(node)) {
      loose.push(node);
      continue;
    }
    close();
    result.push(node);
  }
  close();
  return result;
}

const COLORS = editorColorOptions.map(({ id }) => id).join('|');
const publicationClassPatterns: readonly RegExp[] = [
  /^publication-page-break$/,
  /^author-image-block(--(left|center|right|full|wrap))?$/,
  /^book-full-page-image$/,
  new RegExp(`^editor-(text-color|highlight)--(${COLORS})$`),
];

const publicationClasses = (value: string): string[] =>
  value.split(/\s+/).filter((name) => publicationClassPatterns.some((pattern) => pattern.test(name)));

/** Returns the attributes that are allowed in a book, with sanitized values. */
function sanitizeElementAttributes(element: HtmlElement, isScene: boolean): Readonly<Record<string, string>> {
  const kept = Object.entries(element.attributes).flatMap(([name, value]) => {
    const written = keptValue(element.name, name, value, isScene);
    return written === null ? [] : [[name, written]];
  });
  const attributes: Record<string, string> = Object.fromEntries(kept);
  if (isScene) attributes.class ??= 'scene-break';
  const href = element.name === 'a' && normalizeEditorLinkHref(element.attributes.href ?? '');
  return href ? { ...attributes, href: strictAddress(href) } : attributes;
}

/** Encodes characters that URLs must not contain. Browsers accept such URLs, but shops refuse a book with one. */
function strictAddress(href: string): string {
  const legal = href
    .replace(/%(?![\da-f]{2})/gi, '%25')
    .replace(/[^\w\-.~:/?#[\]@!$&'()*+,;=%]/g, encodeURIComponent);
  // In a URL, square brackets are allowed only in the server's address.
  const [host = legal] = /^.*?\/\/.*?\//.exec(legal) ?? [];
  const path = legal.slice(host.length).replace(/[[\]]/g, encodeURIComponent);
  const address = host + path;
  const end = address.indexOf('#') + 1;
  return address.slice(0, end) + address.slice(end).replaceAll('#', '%23');
}

function keptValue(element: string, name: string, value: string, isScene: boolean): string | null {
  if (name === 'class')
    return isScene ? 'scene-break' : [...new Set(publicationClasses(value))].join(' ') || null;
  if (name === 'style') return keptStyle(element, value);
  if (name === 'lang' || name === 'title') return value;
  if (element === 'img') return name === 'alt' || name === 'src' ? value : null;
  const isNumber = (element === 'ol' && name === 'start') || (element === 'li' && name === 'value');
  return isNumber && /^\d+$/.test(value) ? value : null;
}

function keptStyle(element: string, style: string): string | null {
  if (element === 'figure' || element === 'img') return sanitizeInlineStyle(style);
  const alignment = /^(p|h[1-6])$/.test(element) && getBlockTextAlignment(style);
  return alignment ? `text-align: ${alignment};` : null;
}

const TEXT_ALIGNMENTS = ['left', 'center', 'right'] as const;
type TextAlignment = (typeof TEXT_ALIGNMENTS)[number];

function declarations(style: string): { property: string; value: string }[] {
  return style.split(';').flatMap((declaration) => {
    const colon = declaration.indexOf(':');
    if (colon < 0) return [];
    const [property, value] = [declaration.slice(0, colon), declaration.slice(colon + 1)];
    return [{ property: property.trim().toLowerCase(), value: value.trim().toLowerCase() }];
  });
}

/** Reads the text alignment from a `style` attribute. If there are several, the last one that is allowed wins. */
export const getBlockTextAlignment = (style: string | undefined): TextAlignment | undefined =>
  declarations(style ?? '')
    .filter(({ property }) => property === 'text-align')
    .flatMap(({ value }) => TEXT_ALIGNMENTS.filter((alignment) => alignment === value))
    .at(-1);

const IMAGE_PROPERTIES = ['height', 'max-height', 'max-width', 'width'];
const IMAGE_LENGTH = /^(auto|\d+(\.\d+)?(%|px|em|rem|in|pt))$/;

/** Removes everything from an image's `style` except its width and height. */
function sanitizeInlineStyle(style: string): string | null {
  const kept = declarations(style).filter(
    ({ property, value }) => IMAGE_PROPERTIES.includes(property) && IMAGE_LENGTH.test(value),
  );
  return kept.length ? `${kept.map(({ property, value }) => `${property}: ${value}`).join('; ')};` : null;
}
