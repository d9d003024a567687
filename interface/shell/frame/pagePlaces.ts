import { framesEqual, getCurrentNavFrame, type NavFrame } from '../../session/navigation/frames';
import type { SessionStore } from '../../session/store';

/** A page may still have to read what it shows. */
const FRAMES_TO_FILL = 60;

/** Back and Forward show a page where it was left, not at its top. Answers how to stop. */
export function followPagePlaces(session: SessionStore, page: () => HTMLElement | null): () => void {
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
    // Each text begins at its top.
    if (!taken || last.activeSection === 'editor' || !framesEqual(taken, getCurrentNavFrame(last))) return;
    requestAnimationFrame(() => scrollWhenFilled(page(), tops.get(taken) ?? 0));
  });
}

/** As far as the page reaches, until it reaches far enough or the author scrolls it himself. */
function scrollWhenFilled(page: HTMLElement | null, top: number, frames = FRAMES_TO_FILL): void {
  if (!page) return;
  page.scrollTop = top;
  const reached = page.scrollTop;
  if (reached >= top - 1 || frames === 0) return;
  requestAnimationFrame(() => page.scrollTop === reached && scrollWhenFilled(page, top, frames - 1));
}
