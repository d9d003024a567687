import { type HtmlElement, type HtmlNode, isElement, textContent } from '../../../shared/publication/tree';
import { normalizeEditorLinkHref } from '../../../shared/text/links';
import { escapeMarkdownText, HARD_BREAK, inlineCode, withMarks } from './text';

/** Names of one meaning, and what stands around such a text. */
const MARKS: Record<string, string> = {
  strong: '**',
  b: '**',
  em: '*',
  i: '*',
  s: '~~',
  strike: '~~',
  del: '~~',
};
/** Markdown has no marks of its own for them. */
const TAGS = ['u', 'sub', 'sup'];
const MEANINGFUL = new Set(['br', 'img', 'a', 'code', ...TAGS, ...Object.keys(MARKS)]);

/**
 * The nodes without the elements that Markdown cannot show, and with neighbours of one mark joined: "**a****b**" is
 * no bold text.
 */
function simplify(nodes: readonly HtmlNode[]): HtmlNode[] {
  const result: HtmlNode[] = [];
  for (const node of nodes) {
    const inner = isElement(node) && !MEANINGFUL.has(node.name) ? simplify(node.children) : [node];
    for (const next of inner) {
      const last = result.at(-1);
      const mark = last !== undefined && isElement(last) && isElement(next) ? MARKS[next.name] : undefined;
      if (mark && mark === MARKS[(last as HtmlElement).name])
        result[result.length - 1] = {
          ...(last as HtmlElement),
          children: [...(last as HtmlElement).children, ...(next as HtmlElement).children],
        };
      else result.push(next);
    }
  }
  return result;
}

export const inlineMarkdown = (nodes: readonly HtmlNode[]): string =>
  simplify(nodes).reduce<string>((before, node, index, all) => {
    const next = all[index + 1];
    return before + nodeMarkdown(node, before, next === undefined ? '' : textContent(next));
  }, '');

function nodeMarkdown(node: HtmlNode, before: string, after: string): string {
  // A line's end in stored HTML is a blank; an empty line would end the paragraph.
  if (!isElement(node)) return escapeMarkdownText(node.replace(/[ \t]*[\r\n]\s*/g, ' '));
  const { name, attributes, children } = node;
  if (name === 'br') return HARD_BREAK;
  if (name === 'img') return imageMarkdown(node);
  if (name === 'code') return inlineCode(node);
  const inner = inlineMarkdown(children);
  const marks = MARKS[name];
  if (marks) return withMarks(marks, inner, before, after);
  if (!inner.trim()) return inner;
  if (TAGS.includes(name)) return `<${name}>${inner}</${name}>`;
  const href = normalizeEditorLinkHref(attributes.href ?? '');
  return href ? `[${inner}](${destination(href)})` : inner;
}

const imageMarkdown = ({ attributes: { alt = '', src } }: HtmlElement): string =>
  src ? `![${escapeMarkdownText(alt)}](${destination(src)})` : escapeMarkdownText(alt);

/** Brackets within an address would end it. */
const destination = (address: string): string => (/[()\s]/.test(address) ? `<${address}>` : address);
