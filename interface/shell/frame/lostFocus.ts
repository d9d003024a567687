import { focusable } from '../../ui';

/** Whoever moves the focus on purpose comes first: a dialog that closes, a form that opens. */
const PATIENCE_MS = 100;

/** The page takes the focus only here: a press on its ground must not give it any. */
function focusPage(page: HTMLElement | null): void {
  if (!page) return;
  page.tabIndex = -1;
  page.addEventListener('blur', () => page.removeAttribute('tabindex'), { once: true });
  page.focus({ preventScroll: true });
}

/**
 * A control can vanish while it has the focus, with a deleted note or with the whole page. Keys would then reach
 * nothing. The focus goes to what stands beside the gap, else to the page. Answers how to stop.
 */
export function followLostFocus(page: () => HTMLElement | null): () => void {
  /** What had the focus last, outside dialogs and menus. */
  let last: Element | null = null;
  let besideGap: (Node | null)[] | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const onFocus = ({ target }: FocusEvent) => {
    if (!(target instanceof Element) || target.closest('[data-layer]')) return;
    last = target;
    besideGap = null;
  };
  // A press beside every control takes the focus away on purpose.
  const onPress = ({ target }: Event) => {
    if (target instanceof Element && !target.closest('[data-layer]')) last = besideGap = null;
  };
  const find = () => {
    if (!besideGap || document.activeElement !== document.body) return;
    const neighbours = besideGap.filter((node) => node instanceof Element && node.isConnected) as Element[];
    besideGap = null;
    const controls = neighbours.flatMap((element) => [element as HTMLElement, ...focusable(element)]);
    // Never a field: the next key would change it.
    const next = controls.find((element) => element.matches('a[href], button:not(:disabled)'));
    if (next) next.focus({ preventScroll: true });
    else focusPage(page());
  };
  const observer = new MutationObserver((changes) => {
    if (last && !last.isConnected) {
      const gap = changes.find(({ removedNodes }) => [...removedNodes].some((node) => node.contains(last)));
      // Another page took the place of the whole one: what stands beside it is a sidebar.
      const isPage = gap?.target === page()?.parentElement;
      besideGap = gap && !isPage ? [gap.nextSibling, gap.previousSibling] : [];
      last = null;
    }
    if (!besideGap || document.activeElement !== document.body) return;
    clearTimeout(timer);
    timer = setTimeout(find, PATIENCE_MS);
  });

  document.addEventListener('focusin', onFocus);
  document.addEventListener('pointerdown', onPress, true);
  observer.observe(document.body, { childList: true, subtree: true });
  return () => {
    document.removeEventListener('focusin', onFocus);
    document.removeEventListener('pointerdown', onPress, true);
    observer.disconnect();
    clearTimeout(timer);
  };
}
