import { FIELDS } from '../../session/navigation/lastChoice';
import { giveFocus } from '../../ui/giveFocus';

/** Whoever moves the focus on purpose comes first: a dialog that closes, a form that opens. */
const PATIENCE_MS = 100;
const CONTROL = 'a[href], button:not(:disabled, [tabindex="-1"])';

/**
 * What is deleted in a dialog takes along the control to which the dialog would give the focus back, and Tab would
 * begin at the window's first button again. In a list the neighbour of what has gone gets the focus. Where a whole page
 * gave way to another, that one gets it: Tab goes on there, and the keys that scroll work. Answers how to stop.
 */
export function followLostFocus(): () => void {
  /** What had the focus last in the page. Dialogs and menus only borrow it. */
  let last: Element | null = null;
  let isLent = false;
  const onFocus = ({ target }: FocusEvent) => {
    if (!(target instanceof Element)) return;
    isLent = target.closest('[data-layer]') !== null;
    if (!isLent) last = target;
  };
  const observer = new MutationObserver((changes) => {
    if (!last || last.isConnected) return;
    const gap = changes.find(({ removedNodes }) => [...removedNodes].some((node) => node.contains(last)));
    // The next blank of whoever was writing would press a button.
    const isEntry =
      gap?.target instanceof Element && gap.target.matches('ul, ol, tbody') && !last.matches(FIELDS);
    last = null;
    setTimeout(() => {
      // Whoever had the focus since may only have lent it to a menu that is closing just now.
      if (last || document.activeElement !== document.body) return;
      const page = document.querySelector('main');
      // The neighbour of a whole page or sidebar is another one, whose first button nobody meant.
      if (gap?.target !== page && gap?.target.contains(page)) return focusPage();
      for (const node of isEntry ? [gap?.nextSibling, gap?.previousSibling] : []) {
        if (!(node instanceof HTMLElement && node.isConnected)) continue;
        // Never a field: the next key would change it.
        const control = node.matches(CONTROL) ? node : node.querySelector<HTMLElement>(CONTROL);
        if (control) return control.focus({ preventScroll: true });
      }
      // In the page itself Tab goes on at the gap; after a dialog it would begin at the window's first button.
      if (!(gap?.target instanceof Element) || (page?.contains(gap.target) && !isLent)) return;
      // The page also when all that a sidebar held has gone.
      giveFocus(gap.target.closest('[role="tabpanel"]') ?? page);
    }, PATIENCE_MS);
  });
  document.addEventListener('focusin', onFocus);
  observer.observe(document.body, { childList: true, subtree: true });
  return () => {
    document.removeEventListener('focusin', onFocus);
    observer.disconnect();
  };
}

/** Tab begins in the page then. */
export const focusPage = (): void => giveFocus(document.querySelector('main'));
