import type { HtmlElement, HtmlNode } from './htmlFragment';

// Imported PDFs and pasted texts hold such characters; a single one makes a whole book unreadable.
const ILLEGAL = /[^\t\n\r\u0020-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu;
const VERTICAL_SPACE = /[\v\f]/g;

/** A text without the characters that no book file may hold. */
export const legalText = (text: string): string => text.replace(VERTICAL_SPACE, ' ').replace(ILLEGAL, '');

/** Any text, safe inside markup and attribute values of HTML and XML. The apostrophe stays. */
export const escapePrintHtml = (text: string): string =>
  legalText(text)
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');

/** As `escapePrintHtml`, the apostrophe too. */
export const escapeHtml = (text: string): string => escapePrintHtml(text).replaceAll("'", '&#39;');

const VOID_ELEMENTS: ReadonlySet<string> = new Set(['br', 'hr', 'img']);

/** Writes a tree so that HTML and XML readers both find the same in it. */
export const writeXhtml = (nodes: readonly HtmlNode[]): string =>
  nodes.map((node) => (typeof node === 'string' ? escapePrintHtml(node) : writeElement(node))).join('');

function writeElement({ name, attributes, children }: HtmlElement): string {
  const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${escapePrintHtml(value)}"`);
  const start = `<${name}${written.join('')}`;
  return VOID_ELEMENTS.has(name) ? `${start} />` : `${start}>${writeXhtml(children)}</${name}>`;
}
