import { type HtmlNode, parseHtmlFragment } from '../../shared/text/htmlFragment';

/** The number of characters at the beginning of the HTML that an excerpt is made from: enough to fill any card. */
const READ_LENGTH = 4000;
const BLOCKS = new Set('p h1 h2 h3 h4 h5 h6 li blockquote pre div td th figcaption br hr'.split(' '));

/** The beginning of a document as plain text on one line. Only block elements separate words, not inline tags. */
export const excerpt = (html: string): string =>
  readText(parseHtmlFragment(html.slice(0, READ_LENGTH)))
    .replace(/\s+/g, ' ')
    .trim();

const readText = (nodes: HtmlNode[]): string =>
  nodes
    .map((node) => {
      if (typeof node === 'string') return node;
      return readText(node.children) + (BLOCKS.has(node.name) ? ' ' : '');
    })
    .join('');
