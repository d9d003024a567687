/** Reads the text nodes of a document's stored HTML, and writes mentions into it. */
import { ReferencesRefused } from './refusal';
import type { StoryReferenceOccurrence } from './storyReferences';

export interface StoryReferenceTextSegment {
  text: string;
  /** Index among the document's text nodes that a scan reads: those in code blocks, for one, don't count. */
  textNodeIndex: number;
  /** Text nodes with the same `flowId` have no block or line break between them. */
  flowId: number;
  isMention: boolean;
}

interface TextNodeEntry {
  node: Text;
  flowId: number;
  isMention: boolean;
}

const BLOCKS = 'p, div, li, h1, h2, h3, h4, h5, h6, blockquote, td, th';
/** The text in these elements is skipped: a code block, for one, can't hold mentions. */
const UNREAD = 'script, style, pre, code';
const BREAKS = `br, hr, img, ${UNREAD}`;

/** Parses the HTML in a separate document, so that no image in it loads and no script runs. */
function readFragment(html: string): HTMLElement {
  const root = document.implementation.createHTMLDocument().createElement('div');
  // Not by parsing `<div>${html}</div>`: a stray `</div>` in the chapter would end the wrapper early.
  root.innerHTML = html;
  return root;
}

/** Scanning and linking both use this function, so that a `textNodeIndex` means the same node in both. */
function readTexts(root: HTMLElement): TextNodeEntry[] {
  const entries: TextNodeEntry[] = [];
  let flowId = 0;
  const read = (parent: Element, isMention: boolean) => {
    for (const node of parent.childNodes)
      if (node.nodeType === Node.TEXT_NODE) entries.push({ node: node as Text, flowId, isMention });
      else if (node.nodeType === Node.ELEMENT_NODE) {
        const element = node as Element;
        const parts = element.matches(BLOCKS) || element.matches(BREAKS);
        if (parts) flowId += 1;
        if (!element.matches(UNREAD))
          read(element, isMention || element.getAttribute('data-entity-mention') === 'true');
        if (parts) flowId += 1;
      }
  };
  read(root, false);
  return entries;
}

export const extractStoryReferenceTextSegments = (html: string): StoryReferenceTextSegment[] =>
  readTexts(readFragment(html)).map(({ node, ...entry }, textNodeIndex) => ({
    text: node.data,
    textNodeIndex,
    ...entry,
  }));

function mentionOf(
  { entityType, entityId, entityLabel }: StoryReferenceOccurrence,
  sheet: Document,
): HTMLElement {
  const mention = sheet.createElement('span');
  mention.setAttribute('data-entity-mention', 'true');
  mention.setAttribute('data-entity-type', entityType);
  mention.setAttribute('data-entity-id', entityId);
  mention.setAttribute('data-label', entityLabel);
  mention.className = `entity-mention entity-mention--${entityType}`;
  return mention;
}

/** Returns the HTML with a mention around each occurrence. Throws if one has changed since the scan. */
export function applyStoryReferenceMarksToHtml(
  html: string,
  occurrences: readonly StoryReferenceOccurrence[],
): string {
  const root = readFragment(html);
  const text = root.textContent;
  const entries = readTexts(root);
  const allRanges = occurrences.flatMap((occurrence) => {
    const ranges = occurrence.textNodeRanges.map((range) => ({ ...range, occurrence }));
    const found = ranges.map(({ textNodeIndex, from, to }) => {
      const entry = entries[textNodeIndex];
      return entry && !entry.isMention ? entry.node.data.slice(from, to) : '';
    });
    if (found.join('') !== occurrence.matchedText) throw new ReferencesRefused('staleScan');
    return ranges;
  });
  // From last to first, because `splitText` shifts the offsets of all that follows.
  allRanges.sort((one, next) => next.textNodeIndex - one.textNodeIndex || next.from - one.from);
  for (const { textNodeIndex, from, to, occurrence } of allRanges) {
    const node = entries[textNodeIndex]?.node;
    if (!node || to > node.length) throw new ReferencesRefused('staleScan'); // two occurrences overlap
    node.splitText(to);
    const name = node.splitText(from);
    const mention = mentionOf(occurrence, root.ownerDocument);
    name.replaceWith(mention);
    mention.append(name);
  }
  const marked = root.innerHTML;
  // Parsed again, the new HTML must have the same text: an empty line at the start of a `<pre>`, say, would be lost.
  if (readFragment(marked).textContent !== text) throw new Error('Linking must not change manuscript text.');
  return marked;
}
