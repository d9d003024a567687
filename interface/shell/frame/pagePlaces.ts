import { framesEqual, getCurrentNavFrame, type NavFrame } from '../navigation/frames';
import type { SessionStore } from '../session/store';

/** A page may still have to read what it shows. */
const PATIENCE_MS = 1500;

/** Back and Forward show a page where it was left, not at its top. Answers how to stop. */
export function followPagePlaces(session: SessionStore, page: () => HTMLElement | null): () => void {
  const tops = new WeakMap<NavFrame, number>();
  let last = session.getState();
  let stopScrolling = () => {};
  const unsubscribe = session.subscribe(() => {
    const previous = last;
    last = session.getState();
    const { navStack: back, forwardNavStack: forward } = last;
    if (back === previous.navStack && forward === previous.forwardNavStack) return;
    stopScrolling();
    const isBack = forward.length > previous.forwardNavStack.length;
    const [left, taken] = isBack
      ? [forward.at(-1), previous.navStack.at(-1)]
      : [back.at(-1), previous.forwardNavStack.at(-1)];
    if (left && back.length !== previous.navStack.length) tops.set(left, page()?.scrollTop ?? 0);
    // The editor knows its places itself.
    if (!taken || last.activeSection === 'editor' || !framesEqual(taken, getCurrentNavFrame(last))) return;
    stopScrolling = scrollWhenFilled(page, tops.get(taken) ?? 0);
  });
  return () => {
    unsubscribe();
    stopScrolling();
  };
}

/** As far as the page reaches, until it reaches far enough or the author takes over. */
function scrollWhenFilled(page: () => HTMLElement | null, top: number): () => void {
  const end = performance.now() + PATIENCE_MS;
  const takeovers = ['wheel', 'pointerdown', 'keydown'] as const;
  let frame = requestAnimationFrame(function scroll() {
    const element = page();
    if (element) element.scrollTop = top;
    if (element && element.scrollTop >= top - 1) stop();
    else if (performance.now() < end) frame = requestAnimationFrame(scroll);
    else stop();
  });
  function stop(): void {
    cancelAnimationFrame(frame);
    for (const name of takeovers) window.removeEventListener(name, stop, true);
  }
  for (const name of takeovers) window.addEventListener(name, stop, true);
  return stop;
}
