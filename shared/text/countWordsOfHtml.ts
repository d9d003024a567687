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
 * The words of a stored text, as the editor counts them: else the first key in an imported chapter would change its
 * number, and the author's journey with it.
 */
export const countWordsOfHtml = (html: string): number => countWords(textOf(parseHtmlFragment(html)));

/** Pictures with their captions, page breaks and scene breaks. */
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
