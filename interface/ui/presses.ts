import { type MouseEvent, useRef } from 'react';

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

/**
 * A dialog or a menu that closes under the first press of a double click leaves the second one to whatever lay behind
 * it: there it would press a button that nobody meant, or select the page. Answers how to stop.
 */
export function holdStrayPresses(): () => void {
  let pressed: Element | null = null;
  const hold = (event: globalThis.MouseEvent) => {
    const { target, detail, type } = event;
    if (detail < 2 && type === 'mousedown') pressed = (target as Element).closest('[data-layer]');
    if (detail < 2 || !pressed || pressed.isConnected) return;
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
