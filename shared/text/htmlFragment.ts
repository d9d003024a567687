import type { DefaultTreeAdapterTypes as Tree } from 'parse5';
import { parseFragment } from 'parse5';
import { pushAll } from '../lists';
import { normalizeEditorLinkHref } from './links';

/** A text with its character references resolved, or an element. Comments are not in the tree. */
export type HtmlNode = string | HtmlElement;

export interface HtmlElement {
  /** In lower case, as the names of the attributes. */
  name: string;
  attributes: Readonly<Record<string, string>>;
  children: HtmlNode[];
}

/** Reads any text as a browser would; both halves of the application get the same tree. */
export const parseHtmlFragment = (html: string): HtmlNode[] => readNodes(parseFragment(html).childNodes);

/** No book needs as many levels. Whoever walks the tree calls itself for each, and has some work with all below it. */
const DEEPEST = 100;

const readNodes = (nodes: Tree.ChildNode[], depth = 1): HtmlNode[] =>
  (depth < DEEPEST ? nodes : flatten(nodes)).flatMap((node): HtmlNode[] => {
    if (node.nodeName === '#text') return [(node as Tree.TextNode).value];
    if (!('tagName' in node)) return [];
    const attributes = Object.fromEntries(node.attrs.map(({ name, value }) => [name, value]));
    return [{ name: node.tagName, attributes, children: readNodes(node.childNodes, depth + 1) }];
  });

/** All that stands in there, one beside the other. */
function flatten(nodes: Tree.ChildNode[]): Tree.ChildNode[] {
  const found: Tree.ChildNode[] = [];
  const waiting = nodes.toReversed();
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    found.push(node);
    if ('childNodes' in node) pushAll(waiting, node.childNodes.splice(0).reverse());
  }
  return found;
}

/** What the fragment says, a line for each of the given blocks, with no more than one empty line between two. */
export function readLines(nodes: readonly HtmlNode[], blocks: ReadonlySet<string>): string {
  const read = (inner: readonly HtmlNode[]): string =>
    inner
      .map((node) => {
        if (typeof node === 'string') return node;
        if (node.name === 'br') return '\n';
        return read(node.children) + (blocks.has(node.name) ? '\n' : '');
      })
      .join('');
  return read(nodes)
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

/** What `read` makes of the spans' attributes, in the order of the text; null leaves a span out. */
export const readSpans = <Found>(
  nodes: readonly HtmlNode[],
  read: (attributes: HtmlElement['attributes']) => Found | null,
): Found[] =>
  nodes.flatMap((node) => {
    if (typeof node === 'string') return [];
    const found = node.name === 'span' ? read(node.attributes) : null;
    return [...(found ? [found] : []), ...readSpans(node.children, read)];
  });

/** Removed with everything inside, wherever restricted HTML is stored. */
export const DROPPED_ELEMENTS: ReadonlySet<string> = new Set([
  'script',
  'style',
  'iframe',
  'object',
  'embed',
  'img',
  'svg',
  'math',
  'template',
  'form',
  'input',
  'button',
  'textarea',
  'select',
  'audio',
  'video',
]);

/** They stand within a line, and often within a word. */
export const INLINE_ELEMENTS: ReadonlySet<string> = new Set(
  (
    'a abbr b bdi bdo big cite code data del dfn em font i img ins kbd label mark q rp rt ruby s samp small span ' +
    'strike strong sub sup time tt u var wbr'
  ).split(' '),
);

const ALIASES = new Map([
  ['b', 'strong'],
  ['i', 'em'],
  ['del', 's'],
  ['strike', 's'],
]);

/** The name under which an element is stored. */
export const storedName = (name: string): string => ALIASES.get(name) ?? name;

export const escapeText = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

export const writeElement = (name: string, attributes: Record<string, string>, body: string): string => {
  const written = Object.entries(attributes).map(
    ([key, value]) => ` ${key}="${escapeText(value).replaceAll('"', '&quot;')}"`,
  );
  return `<${name}${written.join('')}>${body}</${name}>`;
};

/** A link that a text may hold, else only what it says. */
export function writeLink({ attributes }: HtmlElement, body: string): string {
  const href = normalizeEditorLinkHref(attributes.href ?? '');
  return href ? writeElement('a', { href, target: '_blank', rel: 'noopener noreferrer' }, body) : body;
}

/** The number at which an ordered list starts, when it is one that can be kept. */
export const listStart = ({ name, attributes }: HtmlElement): { start?: string } => {
  const start = /^\d{1,9}$/.test(attributes.start ?? '') ? Number(attributes.start) : 0;
  return name === 'ol' && start > 0 ? { start: String(start) } : {};
};
