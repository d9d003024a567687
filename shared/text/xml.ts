import type { HtmlElement, HtmlNode } from './htmlFragment';

// Characters that XML forbids. Imported PDFs and pasted texts contain them, and a single one makes an ePUB unreadable.
const ILLEGAL = /[^\t\n\r\u0020-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu;
const VERTICAL_SPACE = /[\v\f]/g;

export const removeIllegalCharacters = (text: string): string =>
  text.replace(VERTICAL_SPACE, ' ').replace(ILLEGAL, '');

/** Escapes a text for HTML and XML, in attributes with double quotes too. Apostrophes stay as they are. */
export const escapePrintHtml = (text: string): string =>
  removeIllegalCharacters(text)
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');

/** As `escapePrintHtml`, but also escapes apostrophes. */
export const escapeHtml = (text: string): string => escapePrintHtml(text).replaceAll("'", '&#39;');

const VOID_ELEMENTS: ReadonlySet<string> = new Set(['br', 'hr', 'img']);

/** Serializes a tree so that HTML and XML parsers both read the same from it. */
export const writeXhtml = (nodes: readonly HtmlNode[]): string =>
  nodes.map((node) => (typeof node === 'string' ? escapePrintHtml(node) : writeElement(node))).join('');

function writeElement({ name, attributes, children }: HtmlElement): string {
  const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${escapePrintHtml(value)}"`);
  const start = `<${name}${written.join('')}`;
  return VOID_ELEMENTS.has(name) ? `${start} />` : `${start}>${writeXhtml(children)}</${name}>`;
}
