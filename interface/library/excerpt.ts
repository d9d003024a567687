import { type HtmlNode, parseHtmlFragment } from '../../shared/text/htmlFragment';

/** Enough for what a card shows of the longest text. */
const READ_LENGTH = 4000;
const BLOCKS = new Set('p h1 h2 h3 h4 h5 h6 li blockquote pre div td th figcaption br hr'.split(' '));

/** How a document begins, on one line. A word stays one word where only a letter of it is bold. */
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
