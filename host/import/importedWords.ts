import { countWords } from '../../shared/countWords';
import { type HtmlNode, parseHtmlFragment } from '../../shared/htmlFragment';
import { isEditorSceneBreakLike } from '../../shared/sceneBreaks';

const TEXT_BLOCKS = new Set('p h1 h2 h3 h4 h5 h6 ul ol blockquote pre'.split(' '));

/** The words of an imported text; scene breaks and page breaks have none. */
export const countImportedWords = (html: string): number => countIn(parseHtmlFragment(html));

function countIn(nodes: HtmlNode[]): number {
  let words = 0;
  for (const node of nodes) {
    if (typeof node === 'string' || node.attributes['data-page-break'] === 'true') continue;
    if (!TEXT_BLOCKS.has(node.name)) words += countIn(node.children);
    else if (!isSceneBreak(node.name, node.attributes, textOf(node))) words += countWords(textOf(node));
  }
  return words;
}

const isSceneBreak = (name: string, attributes: Readonly<Record<string, string>>, text: string): boolean =>
  name === 'p' && isEditorSceneBreakLike({ dataSceneBreak: attributes['data-scene-break'], text });

const textOf = (node: HtmlNode): string =>
  typeof node === 'string' ? node : node.children.map(textOf).join('');
