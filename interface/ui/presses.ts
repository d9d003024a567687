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
