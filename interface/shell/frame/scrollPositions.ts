import { framesEqual, getCurrentNavFrame, type NavFrame } from '../../session/navigation/frames';
import type { SessionStore } from '../../session/store';

/** How many frames to wait for a page's content: before it is loaded, the page is too short to scroll that far. */
const FRAMES_TO_LOAD = 60;

/** Makes "Back" and "Forward" restore the scroll position of the page. Returns a function that stops this. */
export function restoreScrollPositions(session: SessionStore, page: () => HTMLElement | null): () => void {
  const tops = new WeakMap<NavFrame, number>();
  let last = session.getState();
  return session.subscribe(() => {
    const previous = last;
    last = session.getState();
    const { navStack: back, forwardNavStack: forward } = last;
    const isBack = forward.length > previous.forwardNavStack.length;
    if (!isBack && back.length <= previous.navStack.length) return;
    const left = (isBack ? forward : back).at(-1);
    const taken = (isBack ? previous.navStack : previous.forwardNavStack).at(-1);
    if (left) tops.set(left, page()?.scrollTop ?? 0);
    // The editor restores the scroll position of a text itself.
    if (!taken || last.activeSection === 'editor' || !framesEqual(taken, getCurrentNavFrame(last))) return;
    requestAnimationFrame(() => scrollWhenLoaded(page(), tops.get(taken) ?? 0));
  });
}

/** Scrolls in each frame until `top` is reached, the author scrolls, or the number of `frames` has passed. */
function scrollWhenLoaded(page: HTMLElement | null, top: number, frames = FRAMES_TO_LOAD): void {
  if (!page) return;
  page.scrollTop = top;
  const reached = page.scrollTop;
  if (reached >= top - 1 || frames === 0) return;
  requestAnimationFrame(() => page.scrollTop === reached && scrollWhenLoaded(page, top, frames - 1));
}
