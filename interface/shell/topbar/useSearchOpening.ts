import { type FocusEvent, useEffect, useRef, useState } from 'react';
import { useEscape } from '../../ui';
import { giveFocus } from '../../ui/giveFocus';
import { isSearchShortcut } from '../../ui/shortcuts';
import { focusPage } from '../frame/lostFocus';

/** Opens the search when its field gets the focus, also by the shortcut. Escape closes it and restores the focus. */
export function useSearchOpening() {
  const box = useRef<HTMLDivElement>(null);
  const input = useRef<HTMLInputElement>(null);
  const returnFocus = useRef<HTMLElement | null>(null);
  const [isOpen, setIsOpen] = useState(false);

  const isInside = (element: EventTarget | null) =>
    element instanceof Node && box.current?.contains(element) === true;

  function close() {
    setIsOpen(false);
    returnFocus.current = null;
  }

  function closeAndReturn() {
    const before = returnFocus.current;
    close();
    if (before?.isConnected) giveFocus(before);
    else focusPage();
  }
  useEscape(closeAndReturn, isOpen);

  useEffect(() => {
    const open = (event: KeyboardEvent) => {
      if (!isSearchShortcut(event)) return;
      event.preventDefault();
      // The shortcut does nothing while a dialog is open, which covers the search field.
      if (document.querySelector('[aria-modal="true"]')) return;
      input.current?.focus();
      input.current?.select();
    };
    window.addEventListener('keydown', open);
    return () => window.removeEventListener('keydown', open);
  }, []);

  useEffect(() => {
    if (!isOpen) return;
    const closeOutside = ({ target }: PointerEvent) => {
      if (!isInside(target)) close();
    };
    document.addEventListener('pointerdown', closeOutside, true);
    return () => document.removeEventListener('pointerdown', closeOutside, true);
  }, [isOpen]);

  function onFocus({ relatedTarget }: FocusEvent) {
    setIsOpen(true);
    if (relatedTarget instanceof HTMLElement && !isInside(relatedTarget)) returnFocus.current = relatedTarget;
  }

  /** Closes the search when Tab leaves it: while open, it would still handle Escape. */
  function onBlur({ relatedTarget }: FocusEvent) {
    if (relatedTarget && !isInside(relatedTarget)) close();
  }

  return { box, input, isOpen, open: () => setIsOpen(true), close, onFocus, onBlur };
}
