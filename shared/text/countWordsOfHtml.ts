import { countWords } from './countWords';
import {
  DROPPED_ELEMENTS,
  type HtmlElement,
  type HtmlNode,
  INLINE_ELEMENTS,
  parseHtmlFragment,
} from './htmlFragment';
import { isSceneBreak } from './tree';

/**
 * Counts the words of a document exactly as the editor does. Otherwise the first edit of an imported chapter would
 * change its word count, and with it the author's statistics.
 */
export const countWordsOfHtml = (html: string): number => countWords(textOf(parseHtmlFragment(html)));

/** Images with their captions, page breaks and scene breaks don't count as words. */
const isWordless = (element: HtmlElement): boolean =>
  'data-author-image' in element.attributes ||
  'data-page-break' in element.attributes ||
  isSceneBreak(element);

const textOf = (nodes: readonly HtmlNode[]): string =>
  nodes
    .map((node) => {
      if (typeof node === 'string') return node;
      const { name, children } = node;
      if (DROPPED_ELEMENTS.has(name) || isWordless(node)) return ' ';
      return INLINE_ELEMENTS.has(name) ? textOf(children) : ` ${textOf(children)} `;
    })
    .join('');
