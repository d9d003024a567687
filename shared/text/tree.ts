/** Helpers for the tree of parsed HTML, on which previews and exports work. */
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

/** Whether the nodes contain an element with this tag name, at any depth. */
export const containsElement = (nodes: readonly HtmlNode[], name: string): boolean =>
  nodes.some((node) => isElement(node) && (node.name === name || containsElement(node.children, name)));

/**
 * Whether an element is a scene break, by the same rules as in the editor. In older and imported documents, only its
 * text may show that it is one.
 */
export const isSceneBreak = (element: HtmlElement): boolean =>
  element.name === 'p' &&
  (classNames(element).some((name) => name === 'scene-break' || name.startsWith('editor-scene-break')) ||
    isEditorSceneBreakLike({
      className: element.attributes.class,
      dataSceneBreak: element.attributes['data-scene-break'],
      text: element.children.length === 1 ? textContent(element) : null,
    }));

/** Returns a copy of the tree in which `resolve` has replaced the `src` of each image. */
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

/** The `src` of all images, in the order of the text and without duplicates. */
export const imageSources = (nodes: readonly HtmlNode[]): string[] => {
  const find = (among: readonly HtmlNode[]): string[] =>
    among
      .filter(isElement)
      .flatMap(({ name, attributes, children }) =>
        name === 'img' && attributes.src ? [attributes.src] : find(children),
      );
  return [...new Set(find(nodes))];
};
