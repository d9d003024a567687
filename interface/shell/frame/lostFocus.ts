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

/** Dialogs, menus and toasts: the focus is only lent to them. */
const LAYERS = '[data-layer], [data-toasts]';

/**
 * A control can vanish while it has the focus, with a deleted note, a closed toast or the whole page. Keys would then
 * reach nothing. The focus goes to the dialog that held it, back to where it was before the layer, to what stands beside
 * the gap, or else to the page. Answers how to stop.
 */
export function followLostFocus(page: () => HTMLElement | null): () => void {
  /** What had the focus last, in a layer and outside of them. */
  let inLayer: Element | null = null;
  let dialog: HTMLElement | null = null;
  let last: HTMLElement | null = null;
  let besideGap: (Node | null)[] | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const onFocus = ({ target }: FocusEvent) => {
    if (!(target instanceof HTMLElement)) return;
    inLayer = target.closest(LAYERS) ? target : null;
    dialog = target.closest<HTMLElement>('[data-layer]');
    if (inLayer) return;
    last = target;
    besideGap = null;
  };
  // A press beside every control takes the focus away on purpose.
  const onRelease = () => {
    if (document.activeElement === document.body) last = besideGap = null;
  };
  const find = () => {
    if (document.activeElement !== document.body) return;
    inLayer = null;
    if (dialog?.isConnected) return dialog.focus({ preventScroll: true });
    if (!besideGap) return last?.focus({ preventScroll: true });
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
    const isLost = besideGap || inLayer?.isConnected === false;
    if (!isLost || document.activeElement !== document.body) return;
    clearTimeout(timer);
    timer = setTimeout(find, PATIENCE_MS);
  });

  document.addEventListener('focusin', onFocus);
  document.addEventListener('pointerup', onRelease, true);
  observer.observe(document.body, { childList: true, subtree: true });
  return () => {
    document.removeEventListener('focusin', onFocus);
    document.removeEventListener('pointerup', onRelease, true);
    observer.disconnect();
    clearTimeout(timer);
  };
}
