import { findTextMatches } from './findText';

/** A text without a line break, such as a paragraph. Bold and italic words split it into several text nodes. */
interface Run {
  nodes: Text[];
  /** The offset of each node in `text`. */
  starts: number[];
  text: string;
}

const NEVER_READ = new Set(['SCRIPT', 'STYLE', 'NOSCRIPT', 'IFRAME', 'INPUT', 'TEXTAREA', 'SELECT']);
const INLINE = new Set(['inline', 'inline-block', 'inline-flex', 'inline-grid', 'contents']);

/** The matches in the visible text of `root`, without those in `excluded`. */
export function collectFindRanges(root: HTMLElement, excluded: Element | null, query: string): StaticRange[] {
  const ranges: StaticRange[] = [];
  let run: Run = { nodes: [], starts: [], text: '' };

  function endRun() {
    if (run.text === '') return;
    for (const { start, end } of findTextMatches(run.text, query)) ranges.push(rangeOf(run, start, end));
    run = { nodes: [], starts: [], text: '' };
  }

  function read(node: Node, isProse: boolean) {
    if (node instanceof Text) {
      if (node.data === '') return;
      run.nodes.push(node);
      run.starts.push(run.text.length);
      run.text += node.data;
      return;
    }
    const display = node instanceof HTMLElement && node !== excluded ? visibleDisplay(node, isProse) : null;
    if (display === null || node.nodeName === 'BR') return endRun();
    const isBlock = !INLINE.has(display);
    if (isBlock) endRun();
    const isClosed = node instanceof HTMLDetailsElement && !node.open;
    const hasProse = isProse || (node instanceof HTMLElement && node.matches('.editor-prose > p'));
    for (let child = node.firstChild; child; child = child.nextSibling)
      if (!isClosed || child.nodeName === 'SUMMARY') read(child, hasProse);
    if (isBlock) endRun();
  }

  read(root, false);
  endRun();
  return ranges;
}

/** The element's CSS `display`, or null if it is hidden or never searched. */
function visibleDisplay(element: HTMLElement, isProse: boolean): string | null {
  if (element.hidden || element.getAttribute('aria-hidden') === 'true' || NEVER_READ.has(element.tagName))
    return null;
  // Elements within a paragraph, e.g. bold words. Reading their styles would make the browser compute those of all
  // paragraphs outside the viewport, which takes seconds in a long chapter.
  if (isProse) return 'inline';
  const style = getComputedStyle(element);
  const isSeen =
    style.display !== 'none' &&
    style.visibility !== 'hidden' &&
    style.visibility !== 'collapse' &&
    style.contentVisibility !== 'hidden' &&
    style.opacity !== '0';
  return isSeen ? style.display : null;
}

function rangeOf(run: Run, start: number, end: number): StaticRange {
  const first = nodeAt(run.starts, start);
  const last = nodeAt(run.starts, end - 1);
  return new StaticRange({
    startContainer: run.nodes[first] as Text,
    startOffset: start - (run.starts[first] as number),
    endContainer: run.nodes[last] as Text,
    endOffset: end - (run.starts[last] as number),
  });
}

/** The last node that begins at or before the offset. */
function nodeAt(starts: readonly number[], offset: number): number {
  let low = 0;
  let high = starts.length - 1;
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if ((starts[middle] as number) <= offset) low = middle;
    else high = middle - 1;
  }
  return low;
}

/** The height that the editor's toolbar and the find bar cover at the top of the page. */
const HIDDEN_AT_TOP_PX = 64;
/** The space to keep below a match. */
const FREE_AT_BOTTOM_PX = 16;

/** Scrolls the match into view, in all scroll containers around it, the innermost first. */
export function revealFindRange({ startContainer, startOffset, endContainer, endOffset }: StaticRange): void {
  const range = new Range();
  range.setStart(startContainer, startOffset);
  range.setEnd(endContainer, endOffset);
  for (let around = startContainer.parentElement; around; around = around.parentElement) {
    if (around.scrollHeight <= around.clientHeight && around.scrollWidth <= around.clientWidth) continue;
    const isPage = around === document.scrollingElement;
    const box = isPage
      ? { top: 0, left: 0, bottom: window.innerHeight, right: window.innerWidth }
      : around.getBoundingClientRect();
    const { overflowX, overflowY } = getComputedStyle(around);
    const scrolls = (overflow: string) => isPage || overflow === 'auto' || overflow === 'scroll';
    const match = range.getBoundingClientRect();
    const quarter = (box.bottom - box.top) / 4;
    const top = box.top + Math.min(HIDDEN_AT_TOP_PX, quarter);
    const bottom = box.bottom - Math.min(FREE_AT_BOTTOM_PX, quarter);
    around.scrollBy({
      top: scrolls(overflowY) ? distance(match.top, match.bottom, top, bottom) : 0,
      left: scrolls(overflowX) ? distance(match.left, match.right, box.left, box.right) : 0,
      behavior: 'instant',
    });
  }
}

function distance(start: number, end: number, boxStart: number, boxEnd: number): number {
  if (start < boxStart) return start - boxStart;
  return end > boxEnd ? end - boxEnd : 0;
}
