import { nextFindIndex } from './findText';
import { createFindHighlights, type FindHighlights } from './highlights';
import { collectFindRanges, revealFindRange } from './ranges';

interface FindState {
  /** The number of the active match, counted from 1; 0 when nothing matches. */
  active: number;
  total: number;
  hasFailed: boolean;
}

export const NOTHING_FOUND: FindState = { active: 0, total: 0, hasFailed: false };

/** If the last search took longer than a frame, the next one waits for an idle browser, up to `LONGEST_WAIT_MS`. */
const FRAME_MS = 16;
const LONGEST_WAIT_MS = 300;
/** A match is scrolled to again in this many frames: paragraphs near the viewport may still change their height. */
const FRAMES_TO_SETTLE = 5;

/** Searches the page for a text, again whenever the page changes, and steps through the matches. */
export function createFinder(bar: () => Element | null, report: (state: FindState) => void) {
  let highlights: FindHighlights | null = null;
  let ranges: StaticRange[] = [];
  let index = -1;
  /** The match that the author has stepped to; null after `takeVisited` returned it, or the matches changed. */
  let visited: StaticRange | null = null;
  let query = '';
  let durationMs = 0;
  let cancelPending: (() => void) | null = null;
  /** Whether the query or the text has changed since the last search, and not only styles. */
  let hasNewText = false;

  const changes = new MutationObserver((records) => {
    const ofPage = records.filter((record) => changesFindableText(record, bar()));
    if (ofPage.length === 0) return;
    hasNewText ||= ofPage.some(({ type }) => type !== 'attributes');
    searchSoon();
  });

  function searchNow() {
    cancelPending?.();
    cancelPending = null;
    const start = performance.now();
    try {
      highlights ??= createFindHighlights();
      const found = collectFindRanges(document.body, bar(), query);
      // If only styles have changed, e.g. by a hover effect, and the matches are the same, the active one stays active.
      const isSame = areEqual(found, ranges);
      const active = isSame && !hasNewText ? index : firstInPage(found);
      if (!isSame) {
        ranges = found;
        visited = null;
      }
      index = found.length > 0 ? active : -1;
      highlights.replace(found);
      highlights.activate(index);
      report({ active: index + 1, total: found.length, hasFailed: false });
    } catch {
      forget();
      report({ ...NOTHING_FOUND, hasFailed: true });
    }
    hasNewText = false;
    durationMs = performance.now() - start;
  }

  function searchSoon() {
    if (cancelPending) return;
    if (durationMs > FRAME_MS && typeof requestIdleCallback === 'function') {
      const handle = requestIdleCallback(searchNow, { timeout: LONGEST_WAIT_MS });
      cancelPending = () => cancelIdleCallback(handle);
    } else {
      const handle = requestAnimationFrame(searchNow);
      cancelPending = () => cancelAnimationFrame(handle);
    }
  }

  function reveal(match: StaticRange, frames = FRAMES_TO_SETTLE) {
    if (ranges[index] !== match) return;
    revealFindRange(match);
    if (frames > 0) requestAnimationFrame(() => reveal(match, frames - 1));
  }

  function forget() {
    ranges = [];
    visited = null;
    index = -1;
    highlights?.clear();
  }

  function stop() {
    cancelPending?.();
    cancelPending = null;
    changes.disconnect();
    forget();
    query = '';
  }

  return {
    /** A blank text stops the search. */
    search(text: string): void {
      if (!text.trim()) {
        stop();
        report(NOTHING_FOUND);
        return;
      }
      const isFirst = query === '';
      query = text;
      hasNewText = true;
      if (isFirst)
        changes.observe(document.body, {
          subtree: true,
          childList: true,
          characterData: true,
          attributeFilter: ['hidden', 'style', 'class', 'aria-hidden', 'open'],
        });
      if (durationMs > FRAME_MS) searchSoon();
      else searchNow();
    },
    step(forward: boolean): void {
      // A pending search means that the query or the page has changed: the previous matches may be gone.
      if (cancelPending) searchNow();
      index = nextFindIndex(index, ranges.length, forward);
      const match = ranges[index];
      if (!match) return;
      highlights?.activate(index);
      report({ active: index + 1, total: ranges.length, hasFailed: false });
      reveal(match);
      visited = match;
    },
    /** Returns the match that the author has stepped to since the last call, or null. */
    takeVisited(): StaticRange | null {
      const match = visited;
      visited = null;
      return match;
    },
    stop,
  };
}

/** The first match within the page: the sidebar comes before it, and its titles often match too. */
function firstInPage(found: readonly StaticRange[]): number {
  const page = document.querySelector('main');
  return Math.max(
    0,
    found.findIndex(({ startContainer }) => page?.contains(startContainer)),
  );
}

/** Ignores changes of the find bar itself, and tooltips that appear or disappear. */
function changesFindableText(
  { type, target, addedNodes, removedNodes }: MutationRecord,
  bar: Element | null,
) {
  if (bar?.contains(target)) return false;
  return (
    type !== 'childList' ||
    [...addedNodes, ...removedNodes].some(
      (node) => !(node instanceof Element && node.getAttribute('aria-hidden') === 'true'),
    )
  );
}

const areEqual = (left: readonly StaticRange[], right: readonly StaticRange[]): boolean =>
  left.length === right.length &&
  left.every((range, at) => {
    const other = right[at];
    return (
      range.startContainer === other?.startContainer &&
      range.startOffset === other.startOffset &&
      range.endContainer === other.endContainer &&
      range.endOffset === other.endOffset
    );
  });
