import { type FocusEvent, useEffect, useRef, useState } from 'react';
import { useEscape } from '../../ui';
import { giveFocus } from '../../ui/giveFocus';
import { isSearchShortcut } from '../../ui/shortcuts';
import { focusPage } from '../frame/lostFocus';

/** Opens the search with its field's focus or its shortcut. Escape gives the focus back to where it was before. */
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
      // Behind a dialog the field could not be seen.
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

  /** Left with the Tab key, an open search would go on taking Escape from the page. */
  function onBlur({ relatedTarget }: FocusEvent) {
    if (relatedTarget && !isInside(relatedTarget)) close();
  }

  return { box, input, isOpen, open: () => setIsOpen(true), close, onFocus, onBlur };
}
