import type { DefaultTreeAdapterTypes as Tree } from 'parse5';
import { parseFragment } from 'parse5';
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

const readNodes = (nodes: Tree.ChildNode[]): HtmlNode[] =>
  nodes.flatMap((node): HtmlNode[] => {
    if (node.nodeName === '#text') return [(node as Tree.TextNode).value];
    if (!('tagName' in node)) return [];
    const attributes = Object.fromEntries(node.attrs.map(({ name, value }) => [name, value]));
    return [{ name: node.tagName, attributes, children: readNodes(node.childNodes) }];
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
