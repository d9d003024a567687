import { FIELDS } from '../../session/navigation/lastChoice';
import { giveFocus } from '../../ui/giveFocus';

/** A lost focus is restored after this delay, because a closing dialog or an opening form may set it itself. */
const DELAY_MS = 100;
const CONTROL = 'a[href], button:not(:disabled, [tabindex="-1"])';

/**
 * Sets the focus when the focused element is removed, e.g. with a deleted record: otherwise Tab could start again at
 * the window's first button. In a list, the entry beside the removed one gets the focus; after a change of page, the
 * new page, so that Tab and the keys for scrolling work there. Returns a function that stops this.
 */
export function recoverLostFocus(): () => void {
  /** The element that had the focus last, apart from those in dialogs and menus. */
  let last: Element | null = null;
  let isInLayer = false;
  const onFocus = ({ target }: FocusEvent) => {
    if (!(target instanceof Element)) return;
    isInLayer = target.closest('[data-layer]') !== null;
    if (!isInLayer) last = target;
  };
  const observer = new MutationObserver((changes) => {
    if (!last || last.isConnected) return;
    const removal = changes.find(({ removedNodes }) => [...removedNodes].some((node) => node.contains(last)));
    // After a text field, no button gets the focus: if the author is still typing, the next space would click it.
    const isEntry =
      removal?.target instanceof Element && removal.target.matches('ul, ol, tbody') && !last.matches(FIELDS);
    last = null;
    setTimeout(() => {
      // `last` is set again if another element has had the focus since, e.g. because a closing menu has restored it.
      if (last || document.activeElement !== document.body) return;
      const page = document.querySelector('main');
      // The whole page was replaced, or something outside it removed, such as a sidebar: the page gets the focus.
      if (removal?.target !== page && removal?.target.contains(page)) return focusPage();
      for (const node of isEntry ? [removal?.nextSibling, removal?.previousSibling] : []) {
        if (!(node instanceof HTMLElement && node.isConnected)) continue;
        // Never a text field, which the next key would change.
        const control = node.matches(CONTROL) ? node : node.querySelector<HTMLElement>(CONTROL);
        if (control) return control.focus({ preventScroll: true });
      }
      // Within the page, the browser lets Tab continue where the removed element was, except after a dialog.
      if (!(removal?.target instanceof Element) || (page?.contains(removal.target) && !isInLayer)) return;
      giveFocus(removal.target.closest('[role="tabpanel"]') ?? page);
    }, DELAY_MS);
  });
  document.addEventListener('focusin', onFocus);
  observer.observe(document.body, { childList: true, subtree: true });
  return () => {
    document.removeEventListener('focusin', onFocus);
    observer.disconnect();
  };
}

/** Focuses the page, so that Tab continues there. */
export const focusPage = (): void => giveFocus(document.querySelector('main'));
