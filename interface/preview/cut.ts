/** Splits blocks that are longer than a page. */

const SHORTEST_CUT_TEXT = 40;
/** A text is only split if it has at least this many offsets: its start, its end, and the ends of words and lines. */
const MIN_CUT_OFFSETS = 4;
const UNCUTTABLE = 'figure, img, hr';
const BLOCKS = 'p, h1, h2, h3, h4, h5, h6, ul, ol, li, blockquote, div, figure, pre, hr';

type Fits = (block: Element) => boolean;

/** Yields the parts of a block one by one, so that the caller can finish a page before the next part is measured. */
export function* splitOversizedBlock(block: Element, fits: Fits): Generator<Element, void> {
  if (block.matches(UNCUTTABLE) || fits(block)) yield block;
  else if (block.querySelector(`:scope > :is(${BLOCKS})`)) yield* splitChildren(block, fits);
  else yield* splitText(block, fits);
}

/** Splits a block between its children, e.g. list items. Each part is wrapped in a copy of the block's own element. */
function* splitChildren(block: Element, fits: Fits): Generator<Element, void> {
  const wrap = (child: Element, index: number): Element => {
    const wrapper = block.cloneNode(false) as Element;
    // An ordered list continues its numbers on the next page.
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

/** The block-level children of an element. Text between them is wrapped in a `div` of its own. */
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
  const offsets = [...new Set([0, ...wordEnds, ...lineEnds(block), text.length])].sort((a, b) => a - b);
  if (text.length < SHORTEST_CUT_TEXT || offsets.length < MIN_CUT_OFFSETS) {
    yield block;
    return;
  }
  const last = offsets.length - 1;
  const cut = (start: number, end: number): Element => {
    const part = copyPart(
      block,
      start === 0 ? Number.NEGATIVE_INFINITY : (offsets[start] ?? 0),
      end === last ? Number.POSITIVE_INFINITY : (offsets[end] ?? 0),
    );
    if (start > 0) part.classList.remove('preview-dropcap');
    part.classList.toggle('preview-continued', start > 0);
    part.classList.toggle('preview-continues', end < last);
    return part;
  };
  for (let start = 0; start < last; ) {
    let [end, tooFar] = [start + 1, offsets.length];
    while (tooFar - end > 1) {
      const middle = Math.floor((end + tooFar) / 2);
      if (fits(cut(start, middle))) end = middle;
      else tooFar = middle;
    }
    yield cut(start, end);
    start = end;
  }
}

/** The offset of each line break in the block's text. */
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

/** A copy of the element with only the text between two offsets, in the same formatting. */
function copyPart(element: Element, from: number, to: number): Element {
  const copy = element.cloneNode(false) as Element;
  let at = 0;
  for (const child of element.childNodes) {
    const length = child.textContent?.length ?? 0;
    const start = at;
    at += length;
    // At the start of a part, an image is kept. A line break is dropped, because the page break already ends the line.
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
