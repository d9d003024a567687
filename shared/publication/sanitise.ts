/**
 * The one door between a stored text and a book: previews and every export show only what passes here. The result
 * is valid XHTML, whatever was stored.
 */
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

/** A text of a document as books show it. */
export const parsePublicationHtml = (html: string): HtmlNode[] =>
  placeChildren('div', keepIndents(sanitizeNodes(parseHtmlFragment(normalizeAuthorImageBlocksInHtml(html)))));

/** Removed with everything inside. */
const droppedElements: ReadonlySet<string> = new Set(
  'button embed form iframe input object option script select style textarea'.split(' '),
);

/** Every other element is replaced by what stands in it. */
const publicationElements: ReadonlySet<string> = new Set(
  (
    'a b blockquote br code del div em figcaption figure h1 h2 h3 h4 h5 h6 hr i img li ol p pre s span strike ' +
    'strong sub sup u ul'
  ).split(' '),
);

/** They hold text and inline elements only. */
const TEXT_BLOCKS: ReadonlySet<string> = new Set(['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'pre']);
const BLOCKS: ReadonlySet<string> = new Set([
  ...TEXT_BLOCKS,
  ...['blockquote', 'div', 'figcaption', 'figure', 'hr', 'li', 'ol', 'ul'],
]);
/** Blocks that books don't know. Their texts must not run together: a table's cells become paragraphs. */
const FOREIGN_BLOCKS: ReadonlySet<string> = new Set(
  (
    'address article aside caption center dd details dialog dir dl dt fieldset footer header hgroup legend main ' +
    'menu nav search section summary table tbody td tfoot th thead tr'
  ).split(' '),
);

export const isBlock = (node: HtmlNode): boolean => isElement(node) && BLOCKS.has(node.name);

/** Verses are indented with blanks, which a book would swallow at the start of a line. */
function keepIndents(nodes: readonly HtmlNode[]): HtmlNode[] {
  let isLineStart = false;
  const visit = (node: HtmlNode): HtmlNode => {
    if (isElement(node)) {
      if (node.name === 'br' || isBlock(node)) isLineStart = node.name === 'br';
      return { ...node, children: node.children.map(visit) };
    }
    const text = isLineStart ? node.replace(/^ +/, (blanks) => '\u00a0'.repeat(blanks.length)) : node;
    isLineStart &&= text === '';
    return text;
  };
  return nodes.map(visit);
}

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

/** Where an element holds what its name doesn't allow, the element gives way and its content stays. */
function placeElement(element: HtmlElement): HtmlNode[] {
  const { name, children } = element;
  if (!BLOCKS.has(name)) return children.some(isBlock) ? children : [element];
  if (name === 'figure') return placeFigure(element);
  if (!TEXT_BLOCKS.has(name)) return [{ ...element, children: placeChildren(name, children) }];
  if (!children.some(isBlock)) return [element];
  return wrapLoose(children, element).flatMap((child) =>
    isElement(child) && ['p', 'div'].includes(child.name)
      ? placeElement({ ...element, children: child.children })
      : [child],
  );
}

const isCaption = (node: HtmlNode | undefined): boolean =>
  node !== undefined && isElement(node) && node.name === 'figcaption';

/** A figure has one caption, at its beginning or end. What follows that stands after the figure. */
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

/** A list holds items only. What else stands in it, most often a nested list, belongs to the item before. */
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

/** Makes paragraphs of text that stands beside blocks without an element of its own. */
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

/** What an element keeps of its attributes. */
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

/** Browsers take many an address that breaks the rules; shops refuse a book that holds one. */
function strictAddress(href: string): string {
  const legal = href
    .replace(/%(?![\da-f]{2})/gi, '%25')
    .replace(/[^\w\-.~:/?#[\]@!$&'()*+,;=%]/g, encodeURIComponent);
  // Brackets may stand in a host's name only.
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

/** The alignment that a style text gives a paragraph or heading; the last one that can be kept wins. */
export const getBlockTextAlignment = (style: string | undefined): TextAlignment | undefined =>
  declarations(style ?? '')
    .filter(({ property }) => property === 'text-align')
    .flatMap(({ value }) => TEXT_ALIGNMENTS.filter((alignment) => alignment === value))
    .at(-1);

const IMAGE_PROPERTIES = ['height', 'max-height', 'max-width', 'width'];
const IMAGE_LENGTH = /^(auto|\d+(\.\d+)?(%|px|em|rem|in|pt))$/;

/** The sizes that an image may keep. */
function sanitizeInlineStyle(style: string): string | null {
  const kept = declarations(style).filter(
    ({ property, value }) => IMAGE_PROPERTIES.includes(property) && IMAGE_LENGTH.test(value),
  );
  return kept.length ? `${kept.map(({ property, value }) => `${property}: ${value}`).join('; ')};` : null;
}
