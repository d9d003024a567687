/** Cuts blocks that no page can hold. What fits is never cut. */

const SHORTEST_CUT_TEXT = 40;
/** Beginning and end among them; below this there is no good place to cut. */
const FEWEST_CUT_PLACES = 4;
/** They are shown whole or not at all. */
const UNCUTTABLE = 'figure, img, hr';
const BLOCKS = 'p, h1, h2, h3, h4, h5, h6, ul, ol, li, blockquote, div, figure, pre, hr';

type Fits = (block: Element) => boolean;

/** One part after the other, so that a page can be taken away before the next is looked for. */
export function* splitOversizedBlock(block: Element, fits: Fits): Generator<Element, void> {
  if (block.matches(UNCUTTABLE) || fits(block)) yield block;
  else if (block.querySelector(`:scope > :is(${BLOCKS})`)) yield* splitChildren(block, fits);
  else yield* splitText(block, fits);
}

/** Rows, items and inner paragraphs go on in copies of the element around them. */
function* splitChildren(block: Element, fits: Fits): Generator<Element, void> {
  const wrap = (child: Element, index: number): Element => {
    const wrapper = block.cloneNode(false) as Element;
    // A list counts on where the page before left off.
    if (block.localName === 'ol' && index > 0)
      wrapper.setAttribute('start', String(Number(block.getAttribute('start') ?? 1) + index));
    wrapper.append(child);
    return wrapper;
  };
  let part: Element | null = null;
  for (const [index, child] of childBlocks(block).entries()) {
    if (part) {
      part.append(child);
      if (fits(part)) continue;
      child.remove();
      yield part;
      part = null;
    }
    const pieces = splitOversizedBlock(child, (piece) => fits(wrap(piece.cloneNode(true) as Element, index)));
    for (const piece of pieces) {
      if (part) yield part;
      part = wrap(piece, index);
    }
  }
  if (part) yield part;
}

/** The children of a block, with a block of its own for text that stands beside them. */
function childBlocks(block: Element): Element[] {
  const children: Element[] = [];
  let loose: Element | null = null;
  for (const node of block.childNodes) {
    if (node instanceof Element && node.matches(BLOCKS)) {
      children.push(node);
      loose = null;
    } else if (loose || node instanceof Element || node.textContent?.trim()) {
      if (!loose) {
        loose = document.createElement('div');
        children.push(loose);
      }
      loose.append(node.cloneNode(true));
    }
  }
  return children;
}

function* splitText(block: Element, fits: Fits): Generator<Element, void> {
  const text = block.textContent ?? '';
  const wordEnds = [...text.matchAll(/\s+/g)].map(({ 0: blank, index }) => index + blank.length);
  const places = [...new Set([0, ...wordEnds, ...lineEnds(block), text.length])].sort((a, b) => a - b);
  if (text.length < SHORTEST_CUT_TEXT || places.length < FEWEST_CUT_PLACES) {
    yield block;
    return;
  }
  const last = places.length - 1;
  const cut = (start: number, end: number): Element => {
    const part = copyPart(
      block,
      start === 0 ? Number.NEGATIVE_INFINITY : (places[start] ?? 0),
      end === last ? Number.POSITIVE_INFINITY : (places[end] ?? 0),
    );
    if (start > 0) part.classList.remove('preview-dropcap');
    part.classList.toggle('preview-continued', start > 0);
    part.classList.toggle('preview-continues', end < last);
    return part;
  };
  for (let start = 0; start < last; ) {
    let [end, tooFar] = [start + 1, places.length];
    while (tooFar - end > 1) {
      const middle = Math.floor((end + tooFar) / 2);
      if (fits(cut(start, middle))) end = middle;
      else tooFar = middle;
    }
    yield cut(start, end);
    start = end;
  }
}

/** How many letters stand before each line break. */
function lineEnds(block: Element): number[] {
  const ends: number[] = [];
  const nodes = document.createTreeWalker(block, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
  for (let letters = 0; nodes.nextNode(); ) {
    const { currentNode } = nodes;
    if (currentNode instanceof Text) letters += currentNode.length;
    else if (currentNode.nodeName === 'BR') ends.push(letters);
  }
  return ends;
}

/** An element with only the letters between two places of its text, in the same formatting. */
function copyPart(element: Element, from: number, to: number): Element {
  const copy = element.cloneNode(false) as Element;
  let at = 0;
  for (const child of element.childNodes) {
    const length = child.textContent?.length ?? 0;
    const start = at;
    at += length;
    // An image has no length and belongs to the letters after it. A line that ends with its page needs no break.
    const isBefore = length || child.nodeName === 'BR' ? at <= from : start < from;
    if (isBefore || start >= to) continue;
    copy.append(
      child instanceof Element
        ? copyPart(child, from - start, to - start)
        : (child.textContent ?? '').slice(Math.max(0, from - start), to - start),
    );
  }
  return copy;
}
