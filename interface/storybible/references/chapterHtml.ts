/** A document's stored HTML as a list of texts, and with mentions around some of them. */
import { ReferencesRefused } from './refusal';
import type { StoryReferenceOccurrence } from './storyReferences';

export interface StoryReferenceTextSegment {
  text: string;
  /** Its place among all text nodes of the document. */
  textNodeIndex: number;
  /** Equal for texts that read as one. */
  flowId: number;
  isMention: boolean;
}

interface TextPlace {
  node: Text;
  flowId: number;
  isMention: boolean;
}

const BLOCKS = 'p, div, li, h1, h2, h3, h4, h5, h6, blockquote, td, th';
/** Code takes no mentions: the editor would drop them with the next change. */
const UNREAD = 'script, style, pre, code';
const BREAKS = `br, hr, img, ${UNREAD}`;

/** Outside the page, where nothing in it loads or runs. */
function readFragment(html: string): HTMLElement {
  const root = document.implementation.createHTMLDocument().createElement('div');
  // Not as a page of its own: a stray end tag would cut off the rest of the chapter.
  root.innerHTML = html;
  return root;
}

/** Scan and marking both count the text nodes with this function, so that they mean the same ones. */
function readTexts(root: HTMLElement): TextPlace[] {
  const places: TextPlace[] = [];
  let flowId = 0;
  const read = (parent: Element, isMention: boolean) => {
    for (const node of parent.childNodes)
      if (node.nodeType === Node.TEXT_NODE) places.push({ node: node as Text, flowId, isMention });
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
  return places;
}

export const extractStoryReferenceTextSegments = (html: string): StoryReferenceTextSegment[] =>
  readTexts(readFragment(html)).map(({ node, ...place }, textNodeIndex) => ({
    text: node.data,
    textNodeIndex,
    ...place,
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

/** The HTML with a mention around every one of the places, or a refusal when one of them isn't as it was scanned. */
export function applyStoryReferenceMarksToHtml(
  html: string,
  occurrences: readonly StoryReferenceOccurrence[],
): string {
  const root = readFragment(html);
  const text = root.textContent;
  const places = readTexts(root);
  const pieces = occurrences.flatMap((occurrence) => {
    const ranges = occurrence.textNodeRanges.map((range) => ({ ...range, occurrence }));
    const found = ranges.map(({ textNodeIndex, from, to }) => {
      const place = places[textNodeIndex];
      return place && !place.isMention ? place.node.data.slice(from, to) : '';
    });
    if (found.join('') !== occurrence.matchedText) throw new ReferencesRefused('staleScan');
    return ranges;
  });
  // From the end, so that what stands before keeps its place.
  pieces.sort((one, next) => next.textNodeIndex - one.textNodeIndex || next.from - one.from);
  for (const { textNodeIndex, from, to, occurrence } of pieces) {
    const node = places[textNodeIndex]?.node;
    if (!node || to > node.length) throw new ReferencesRefused('staleScan'); // two of them overlap
    node.splitText(to);
    const name = node.splitText(from);
    const mention = mentionOf(occurrence, root.ownerDocument);
    name.replaceWith(mention);
    mention.append(name);
  }
  const marked = root.innerHTML;
  // What is written must also read the same: an empty line at the start of preformatted text, say, would be lost.
  if (readFragment(marked).textContent !== text) throw new Error('Linking must not change manuscript text.');
  return marked;
}
