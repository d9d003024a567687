import type { DefaultTreeAdapterTypes as Tree } from 'parse5';
import { parseFragment } from 'parse5';
import { pushAll } from '../lists';
import { normalizeEditorLinkHref } from './links';

/** A text, with its entities decoded, or an element. HTML comments are left out. */
export type HtmlNode = string | HtmlElement;

export interface HtmlElement {
  /** The tag name in lower case. Attribute names are in lower case too. */
  name: string;
  attributes: Readonly<Record<string, string>>;
  children: HtmlNode[];
}

/** Parses HTML as browsers do, invalid HTML too. Host and interface both use it, and so get the same tree. */
export const parseHtmlFragment = (html: string): HtmlNode[] => readNodes(parseFragment(html).childNodes);

/** Deeper elements are flattened. Functions that walk the tree are recursive, and could overflow the stack. */
const MAX_DEPTH = 100;

const readNodes = (nodes: Tree.ChildNode[], depth = 1): HtmlNode[] =>
  (depth < MAX_DEPTH ? nodes : flatten(nodes)).flatMap((node): HtmlNode[] => {
    if (node.nodeName === '#text') return [(node as Tree.TextNode).value];
    if (!('tagName' in node)) return [];
    const attributes = Object.fromEntries(node.attrs.map(({ name, value }) => [name, value]));
    return [{ name: node.tagName, attributes, children: readNodes(node.childNodes, depth + 1) }];
  });

/** Returns the nodes and all their descendants as one list, each without its children. */
function flatten(nodes: Tree.ChildNode[]): Tree.ChildNode[] {
  const found: Tree.ChildNode[] = [];
  const waiting = nodes.toReversed();
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    found.push(node);
    if ('childNodes' in node) pushAll(waiting, node.childNodes.splice(0).reverse());
  }
  return found;
}

/** The plain text of a fragment. Each element in `blocks` ends a line, and empty lines in a row become one. */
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

/** Calls `read` with the attributes of each `span`, nested ones too, and returns the results that aren't null. */
export const readSpans = <Found>(
  nodes: readonly HtmlNode[],
  read: (attributes: HtmlElement['attributes']) => Found | null,
): Found[] =>
  nodes.flatMap((node) => {
    if (typeof node === 'string') return [];
    const found = node.name === 'span' ? read(node.attributes) : null;
    return [...(found ? [found] : []), ...readSpans(node.children, read)];
  });

/** Elements that are removed with their content from story-bible fields and reference entries. */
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

/** Elements that don't end a word: a letter may be bold within one. */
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

/** The tag name under which an element is stored: "b" becomes "strong". */
export const storedName = (name: string): string => ALIASES.get(name) ?? name;

export const escapeText = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

export const writeElement = (name: string, attributes: Record<string, string>, body: string): string => {
  const written = Object.entries(attributes).map(
    ([key, value]) => ` ${key}="${escapeText(value).replaceAll('"', '&quot;')}"`,
  );
  return `<${name}${written.join('')}>${body}</${name}>`;
};

/** Writes a link, or only its text if the address isn't allowed. */
export function writeLink({ attributes }: HtmlElement, body: string): string {
  const href = normalizeEditorLinkHref(attributes.href ?? '');
  return href ? writeElement('a', { href, target: '_blank', rel: 'noopener noreferrer' }, body) : body;
}

/** The `start` attribute of an ordered list, if it is a valid number. */
export const listStart = ({ name, attributes }: HtmlElement): { start?: string } => {
  const start = /^\d{1,9}$/.test(attributes.start ?? '') ? Number(attributes.start) : 0;
  return name === 'ol' && start > 0 ? { start: String(start) } : {};
};
