import { type HtmlElement, type HtmlNode, isElement } from '../../shared/text/tree';

export const isList = (node: HtmlNode): node is HtmlElement =>
  isElement(node) && ['ul', 'ol'].includes(node.name);

/** Splits a list item: first its text, then the nested lists and the text between and after them, in their order. */
export function itemParts({ children }: HtmlElement): (HtmlElement | HtmlNode[])[] {
  const parts: (HtmlElement | HtmlNode[])[] = [[]];
  for (const child of children) {
    const last = parts.at(-1);
    if (isList(child)) parts.push(child);
    else if (Array.isArray(last)) last.push(child);
    else parts.push([child]);
  }
  return parts;
}
