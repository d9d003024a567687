import { type MouseEvent, useRef } from 'react';

/**
 * The click handler of a button that creates something. It prevents duplicates: a click is ignored while `create` is
 * running, and so is the second click of a double click, even if `create` has already ended.
 */
export function useOnce(create: () => Promise<unknown>): (event: MouseEvent) => void {
  const isRunning = useRef(false);
  return ({ detail }) => {
    if (isRunning.current || detail > 1) return;
    isRunning.current = true;
    const end = () => {
      isRunning.current = false;
    };
    create().then(end, end);
  };
}
