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

/** Version 2 knows mentions of story records, version 1 takes them for any other span. */
type RichFormatVersion = 1 | 2;

const HEADINGS = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6'];
const ALIGNED_ELEMENTS: ReadonlySet<string> = new Set(['p', ...HEADINGS]);
/** Elements that end a line of the plain text. */
const BLOCKS: ReadonlySet<string> = new Set([...ALIGNED_ELEMENTS, 'blockquote', 'ul', 'ol', 'li', 'pre']);
const KEPT_ELEMENTS: ReadonlySet<string> = new Set([...BLOCKS, 'strong', 'em', 's', 'span', 'mark', 'code']);

/** The one way in which a formatted story-bible field is written: equal content always gives equal text. */
export function canonicalEntityRichHtml(html: string, formatVersion: RichFormatVersion = 2): string {
  const canonical = writeNodes(parseHtmlFragment(html), formatVersion);
  // Without the elements that were left out, the rest may be nested as no parser leaves it.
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
  // Parsers skip a line feed that follows <pre>.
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

/** Whether a value says a colour and nothing else. */
const safeColor = (value: string): boolean => COLOR.test(value) && !NO_COLOR.test(value);

/** What a formatted field says, as its record's ordinary column holds it. */
export const entityRichPlainText = (html: string): string =>
  readLines(parseHtmlFragment(canonicalEntityRichHtml(html)), BLOCKS);

/** The records that a formatted field mentions, in the order of the text, repeats included. */
export const entityRichMentions = (html: string): EntityRichMention[] =>
  readSpans(parseHtmlFragment(canonicalEntityRichHtml(html)), readEntityRichMention);
