import { type KeyboardEvent, type MouseEvent, useRef } from 'react';

/**
 * For a layer that may open under the pointer. The second press of the double click that opened it was meant for the
 * button, not for what covers it now.
 */
export function useOwnPresses() {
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
 * For the buttons of a question, which may come while its author is typing. Enter and blank count only after a pause,
 * or once Tab has led there, and never by being held down.
 */
export function useKeysOnPurpose() {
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
    // The rest of the key that led to the question: it went down elsewhere.
    onKeyPress: hold,
  };
}

const CONTROL = 'button, a';
/** A list stays, hidden, while one of its records is shown. */
const isGone = (element: Element | null): boolean =>
  element !== null && (!element.isConnected || element.closest('[hidden]') !== null);

/**
 * What goes under the first press of a double click, a dialog or a card that opens a page, leaves the second one to
 * whatever lies there then: it would press a button that nobody meant, or select the page. Who clears messages or tags
 * one by one presses the same kind of button each time, and goes on. Answers how to stop.
 */
export function holdStrayPresses(): () => void {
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
