/** Questions to the parsed text of a book. Whoever writes a book out walks this tree, never the HTML text. */
import type { HtmlElement, HtmlNode } from './htmlFragment';
import { isEditorSceneBreakLike } from './sceneBreaks';

export type { HtmlElement, HtmlNode } from './htmlFragment';

export const isElement = (node: HtmlNode): node is HtmlElement => typeof node !== 'string';

const isTextNode = (node: HtmlNode): node is string => typeof node === 'string';

export const classNames = ({ attributes }: HtmlElement): string[] =>
  (attributes.class ?? '').split(/\s+/).filter(Boolean);

export const hasClass = (element: HtmlElement, name: string): boolean => classNames(element).includes(name);

export const textContent = (node: HtmlNode): string =>
  isTextNode(node) ? node : node.children.map(textContent).join('');

export const directElementChildren = (element: HtmlElement, name?: string): HtmlElement[] =>
  element.children.filter(isElement).filter((child) => !name || child.name === name);

/** Whether an element of this name stands in the nodes, at any depth. */
export const containsElement = (nodes: readonly HtmlNode[], name: string): boolean =>
  nodes.some((node) => isElement(node) && (node.name === name || containsElement(node.children, name)));

/**
 * A paragraph that parts two scenes, in every form in which documents hold one: older ones and imported ones know it
 * only by its text, as the editor does when it opens them.
 */
export const isSceneBreak = (element: HtmlElement): boolean =>
  element.name === 'p' &&
  (classNames(element).some((name) => name === 'scene-break' || name.startsWith('editor-scene-break')) ||
    isEditorSceneBreakLike({
      className: element.attributes.class,
      dataSceneBreak: element.attributes['data-scene-break'],
      text: element.children.length === 1 ? textContent(element) : null,
    }));

/** The same tree with every image source replaced by what `resolve` answers. */
export const mapImageSources = (
  nodes: readonly HtmlNode[],
  resolve: (source: string) => string,
): HtmlNode[] =>
  nodes.map((node) => {
    if (isTextNode(node)) return node;
    const { src } = node.attributes;
    if (node.name === 'img' && src) return { ...node, attributes: { ...node.attributes, src: resolve(src) } };
    return { ...node, children: mapImageSources(node.children, resolve) };
  });

/** Every image source of a text, each once, in the order of the text. */
export const imageSources = (nodes: readonly HtmlNode[]): string[] => {
  const find = (among: readonly HtmlNode[]): string[] =>
    among
      .filter(isElement)
      .flatMap(({ name, attributes, children }) =>
        name === 'img' && attributes.src ? [attributes.src] : find(children),
      );
  return [...new Set(find(nodes))];
};
