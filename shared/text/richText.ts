import { isEditorColorId } from './editorColors';
import {
  DROPPED_ELEMENTS,
  escapeText,
  type HtmlElement,
  type HtmlNode,
  listStart,
  parseHtmlFragment,
  readLines,
  readSpans,
  storedName,
  writeElement,
  writeLink,
} from './htmlFragment';
import { type EntityRichMention, entityRichMentionAttributes, readEntityRichMention } from './mentions';

/** Version 2 has mentions of story records. In version 1 they are ordinary spans. */
type RichFormatVersion = 1 | 2;

const HEADINGS = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'];
const ALIGNED_ELEMENTS: ReadonlySet<string> = new Set(['p', ...HEADINGS]);
/** Elements that end a line when the HTML is converted to plain text. */
const BLOCKS: ReadonlySet<string> = new Set([...ALIGNED_ELEMENTS, 'blockquote', 'ul', 'ol', 'li', 'pre']);
const KEPT_ELEMENTS: ReadonlySet<string> = new Set([...BLOCKS, 'strong', 'em', 's', 'span', 'mark', 'code']);

/** Sanitizes the HTML of a story-bible field, and normalizes it so that versions of the field can be compared. */
export function canonicalEntityRichHtml(html: string, formatVersion: RichFormatVersion = 2): string {
  const canonical = writeNodes(parseHtmlFragment(html), formatVersion);
  // Repeated until nothing changes: removing an element may leave nesting that the next parser would correct.
  return canonical === html ? canonical : canonicalEntityRichHtml(canonical, formatVersion);
}

const writeNodes = (nodes: HtmlNode[], version: RichFormatVersion): string =>
  nodes.map((node) => (typeof node === 'string' ? escapeText(node) : writeKept(node, version))).join('');

function writeKept(element: HtmlElement, version: RichFormatVersion): string {
  if (DROPPED_ELEMENTS.has(element.name)) return '';
  const name = storedName(element.name);
  const body = writeNodes(element.children, version);
  if (name === 'br') return '<br>';
  if (name === 'a') return writeLink(element, body);
  if (!KEPT_ELEMENTS.has(name)) return body;
  const mention = name === 'span' && version === 2 ? readEntityRichMention(element.attributes) : null;
  if (mention) return writeElement(name, entityRichMentionAttributes(mention), body);
  // HTML parsers drop the first line feed after <pre>, so it is written twice.
  const whole = name === 'pre' && body.startsWith('\n') ? `\n${body}` : body;
  return writeElement(
    name,
    { ...keptStyle(name, element), ...keptColor(name, element), ...listStart(element) },
    whole,
  );
}

function keptStyle(name: string, { attributes }: HtmlElement): { style?: string } {
  const declarations = (attributes.style ?? '').split(';').flatMap((piece) => {
    const colon = piece.indexOf(':');
    if (colon < 0) return [];
    const key = piece.slice(0, colon).trim().toLowerCase();
    const value = piece.slice(colon + 1).trim();
    return isKeptStyle(name, key, value) ? [`${key}: ${value};`] : [];
  });
  return declarations.length ? { style: declarations.join(' ') } : {};
}

function isKeptStyle(name: string, key: string, value: string): boolean {
  if (key === 'text-align') return ALIGNED_ELEMENTS.has(name) && ['left', 'center', 'right'].includes(value);
  return (key === 'color' || (key === 'background-color' && name === 'mark')) && safeColor(value);
}

function keptColor(name: string, { attributes }: HtmlElement): Record<string, string> {
  const marked = attributes['data-color'] ?? '';
  if (name === 'mark' && safeColor(marked)) return { 'data-color': marked };
  if (name !== 'span') return {};
  for (const kind of ['text-color', 'highlight']) {
    const id = attributes[`data-editor-${kind}`];
    if (isEditorColorId(id))
      return { [`data-editor-${kind}`]: id, class: `editor-${kind} editor-${kind}--${id}` };
  }
  return {};
}

const COLOR = /^(?:#[\da-f]{3,8}|[a-z]+|(?:rgb|hsl)a?\([\d.,%\s]+\))$/i;
const NO_COLOR = /^(?:inherit|initial|unset|revert)$/i;

/** Whether a CSS value is a colour. */
const safeColor = (value: string): boolean => COLOR.test(value) && !NO_COLOR.test(value);

/** The plain text of a formatted field, as it is stored in the record's ordinary column. */
export const entityRichPlainText = (html: string): string =>
  readLines(parseHtmlFragment(canonicalEntityRichHtml(html)), BLOCKS);

/** All mentions in a formatted field, in the order of the text and with duplicates. */
export const entityRichMentions = (html: string): EntityRichMention[] =>
  readSpans(parseHtmlFragment(canonicalEntityRichHtml(html)), readEntityRichMention);
