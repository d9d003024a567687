import { type MouseEvent, useRef } from 'react';

/**
 * For the button that makes something. A press while the work runs makes no second one, nor does the second press of a
 * double click when the work was quicker than the hand. What failed may be pressed again.
 */
export function useOnce(work: () => Promise<unknown>): (event: MouseEvent) => void {
  const isRunning = useRef(false);
  return ({ detail }) => {
    if (isRunning.current || detail > 1) return;
    isRunning.current = true;
    const end = () => {
      isRunning.current = false;
    };
    work().then(end, end);
  };
}
