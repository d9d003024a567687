import type { ReferenceMentionTarget } from '../records';
import {
  DROPPED_ELEMENTS,
  escapeText,
  type HtmlElement,
  type HtmlNode,
  listStart,
  parseHtmlFragment,
  readSpans,
  storedName,
  writeElement,
  writeLink,
} from '../text/htmlFragment';
import { readReferenceMention } from '../text/mentions';

/** Elements that end a line when an entry is converted to plain text. */
export const REFERENCE_BLOCKS: ReadonlySet<string> = new Set(['p', 'blockquote', 'ul', 'ol', 'li']);
const KEPT_ELEMENTS: ReadonlySet<string> = new Set([...REFERENCE_BLOCKS, 'strong', 'em', 's']);

/**
 * Sanitizes the HTML of an entry in the reference library: removes `DROPPED_ELEMENTS`, and replaces other elements that
 * aren't allowed by their content. Mentions are only allowed if `preserveMentions` is set.
 */
export function sanitizeReferenceHtml(html: string, preserveMentions = false): string {
  const write = (nodes: HtmlNode[]): string =>
    nodes.map((node) => (typeof node === 'string' ? escapeText(node) : writeKept(node))).join('');
  const writeKept = (element: HtmlElement): string => {
    if (DROPPED_ELEMENTS.has(element.name)) return '';
    const body = write(element.children);
    const name = storedName(element.name);
    if (preserveMentions && isMention(element)) return writeMention(element, body);
    if (name === 'br') return '<br>';
    if (name === 'a') return writeLink(element, body);
    return KEPT_ELEMENTS.has(name) ? writeElement(name, listStart(element), body) : body;
  };
  return write(parseHtmlFragment(html));
}

const isMention = ({ name, attributes }: HtmlElement): boolean =>
  name === 'span' && readReferenceMention(attributes) !== null;

const MENTION_IDS = [
  'data-project-id',
  'data-manuscript-id',
  'data-entity-type',
  'data-entity-id',
  'data-label',
];

function writeMention({ attributes }: HtmlElement, body: string): string {
  const documentType = attributes['data-document-type'];
  return writeElement(
    'span',
    {
      'data-reference-mention': 'true',
      'data-entity-mention': 'true',
      ...Object.fromEntries(MENTION_IDS.map((name) => [name, attributes[name] ?? ''])),
      ...(documentType ? { 'data-document-type': documentType } : {}),
    },
    body,
  );
}

/** The targets of all mentions in an entry's HTML, in the order of the text. */
export const referenceMentionTargets = (html: string): ReferenceMentionTarget[] =>
  readSpans(parseHtmlFragment(html), readReferenceMention);
