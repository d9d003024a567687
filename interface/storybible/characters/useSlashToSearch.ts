/*
 * Listens for keys on the whole window and returns the ref that the page must attach to its search
 * field.
 */
import { useEffect, useRef } from 'react';

const isTextInput = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.closest('input, textarea, select, [role="textbox"]') !== null);

/** Keyboard shortcut: "/" focuses the search field, unless the author is typing or a dialog or menu is open. */
export function useSlashToSearch() {
  const search = useRef<HTMLInputElement>(null);
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const field = search.current;
      if (event.key !== '/' || event.ctrlKey || event.altKey || event.metaKey || event.defaultPrevented)
        return;
      // A field that isn't rendered has no client rects, so the key keeps its usual effect there.
      if (!field?.getClientRects().length || isTextInput(event.target)) return;
      if (document.querySelector('[data-layer]')) return;
      // Otherwise the "/" would be typed into the field that gets the focus.
      event.preventDefault();
      field.focus();
      field.select();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);
  return search;
}
