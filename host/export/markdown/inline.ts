import { pushAll } from '../../../shared/lists';
import { normalizeEditorLinkHref } from '../../../shared/text/links';
import { type HtmlElement, type HtmlNode, isElement, textContent } from '../../../shared/text/tree';
import { escapeMarkdownText, HARD_BREAK, inlineCode, type Mark, withMarks } from './text';

/** The Markdown mark for each element. Elements with the same meaning share one. */
const MARKS: Record<string, Mark> = {
  strong: 'strong',
  b: 'strong',
  em: 'em',
  i: 'em',
  s: 's',
  strike: 's',
  del: 's',
};
/** Elements that stay HTML, because Markdown has no marks for them. */
const TAGS = ['u', 'sub', 'sup'];
const MEANINGFUL = new Set(['br', 'img', 'a', 'code', ...TAGS, ...Object.keys(MARKS)]);

/** The formatting by which adjacent nodes are joined: "**a****b**" is not bold, and "`a``b`" is no code. */
const kindOf = (node: HtmlNode | undefined): string | undefined =>
  node === undefined || !isElement(node) ? undefined : node.name === 'code' ? 'code' : MARKS[node.name];

/** Replaces elements that Markdown can't show by their content, and joins adjacent nodes with the same formatting. */
function simplify(nodes: readonly HtmlNode[]): HtmlNode[] {
  const result: HtmlNode[] = [];
  for (const node of nodes) {
    const inner = isElement(node) && !MEANINGFUL.has(node.name) ? simplify(node.children) : [node];
    for (const next of inner) {
      const last = result.at(-1);
      if (!isElement(next) || !kindOf(next)) result.push(next);
      else if (kindOf(next) !== kindOf(last)) result.push({ ...next, children: [...next.children] });
      else pushAll((last as HtmlElement).children, next.children);
    }
  }
  return result;
}

/** Converts inline nodes. `before` and `after` are the texts that touch them in their paragraph. */
export function inlineMarkdown(nodes: readonly HtmlNode[], before = '', after = ''): string {
  const written: string[] = [];
  simplify(nodes).forEach((node, index, all) => {
    const next = all[index + 1];
    const last = written.at(-1) ?? before;
    const markdown = nodeMarkdown(node, last, next === undefined ? after : textContent(next));
    // "!" before a link would make a picture of it.
    if (markdown.startsWith('[')) written.push((written.pop() ?? '').replace(/!$/, '\\!'));
    if (markdown) written.push(markdown);
  });
  return written.join('');
}

function nodeMarkdown(node: HtmlNode, before: string, after: string): string {
  // A newline in HTML is a space. In Markdown, an empty line would end the paragraph.
  if (!isElement(node)) return escapeMarkdownText(node.replace(/(?<![ \t])[ \t]*[\r\n]\s*/g, ' '));
  const { name, attributes, children } = node;
  if (name === 'br') return HARD_BREAK;
  if (name === 'img') return imageMarkdown(node);
  if (name === 'code') return inlineCode(node);
  const mark = MARKS[name];
  if (mark)
    return inParagraphs(inlineMarkdown(children, before, after), (text, isFirst, isLast) =>
      withMarks(mark, text, isFirst ? before : '', isLast ? after : ''),
    );
  const href = normalizeEditorLinkHref(attributes.href ?? '');
  return inParagraphs(inlineMarkdown(children), (text) => {
    if (!text.trim()) return text;
    if (TAGS.includes(name)) return `<${name}>${text}</${name}>`;
    return href ? `[${text}](${destination(href)})` : text;
  });
}

/** Applies `write` to each paragraph separately, because Markdown formatting ends at an empty line. */
const inParagraphs = (
  markdown: string,
  write: (text: string, isFirst: boolean, isLast: boolean) => string,
): string =>
  markdown
    .split(/(?<![ \t])((?:[ \t]*\n){2,})/)
    .map((piece, index, all) =>
      index % 2 === 1 ? piece : write(piece, index === 0, index === all.length - 1),
    )
    .join('');

const imageMarkdown = ({ attributes: { alt = '', src } }: HtmlElement): string =>
  src ? `![${escapeMarkdownText(alt)}](${destination(src)})` : escapeMarkdownText(alt);

/** Encloses a link's address in "<>" if it has parentheses or spaces, which would otherwise end it. */
const destination = (address: string): string => (/[()\s]/.test(address) ? `<${address}>` : address);
