import { type KeyboardEvent, type MouseEvent, useRef } from 'react';

/**
 * Handlers for a popup or dialog that may open under the pointer. They ignore the second click of the double click that
 * opened it.
 */
export function useDoubleClickGuard() {
  const hasBegun = useRef(false);
  const hold = (event: MouseEvent) => {
    if (event.detail < 2) hasBegun.current = true;
    if (hasBegun.current) return;
    event.preventDefault();
    event.stopPropagation();
  };
  return { onMouseDownCapture: hold, onClickCapture: hold };
}

const TYPING_PAUSE_MS = 400;

/**
 * Handlers for the buttons of a confirmation dialog, which may open while the author is typing. Enter and Space work
 * only after a pause in typing or after Tab, and never by auto-repeat.
 */
export function useTypingGuard() {
  const lastKey = useRef(performance.now());
  const isTyped = useRef(true);
  const hold = (event: KeyboardEvent) => {
    if (isTyped.current && ['Enter', ' '].includes(event.key)) event.preventDefault();
  };
  return {
    onKeyDown(event: KeyboardEvent) {
      const now = performance.now();
      isTyped.current = event.repeat || now - lastKey.current < TYPING_PAUSE_MS;
      lastKey.current = event.key === 'Tab' ? Number.NEGATIVE_INFINITY : now;
      hold(event);
    },
    // If the key went down before the dialog opened, the button gets no `keydown`, only this event.
    onKeyPress: hold,
  };
}

const CONTROL = 'button, a';
/** Hidden counts as gone: a list stays in the page, hidden, while one of its records is open. */
const isGone = (element: Element | null): boolean =>
  element !== null && (!element.isConnected || element.closest('[hidden]') !== null);

/**
 * If the first click of a double click closes a dialog or opens another page, the second one would hit whatever is
 * there now. It is ignored. Only a button of the same kind still gets it: authors close messages or remove tags one
 * after another. Returns a function that stops this.
 */
export function ignoreStrayDoubleClicks(): () => void {
  let layer: Element | null = null;
  let control: Element | null = null;
  const hold = (event: globalThis.MouseEvent) => {
    const target = event.target as Element;
    if (event.detail < 2) {
      if (event.type !== 'mousedown') return;
      layer = target.closest('[data-layer]');
      control = target.closest(CONTROL);
      return;
    }
    const isNextOne = target.closest(CONTROL)?.className === control?.className;
    if (!isGone(layer) && (!isGone(control) || isNextOne)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  document.addEventListener('mousedown', hold, true);
  document.addEventListener('click', hold, true);
  return () => {
    document.removeEventListener('mousedown', hold, true);
    document.removeEventListener('click', hold, true);
  };
}
