import { useRef } from 'react';

/** For menus that stay open while a page is made: a double click adds one page, and a failure leaves the menu for another try. */
export function useCreation() {
  const isRunning = useRef(false);
  return async function create<Answer>(request: () => Promise<Answer>, onCreated: (answer: Answer) => void) {
    if (isRunning.current) return;
    isRunning.current = true;
    try {
      onCreated(await request());
    } catch {
      // The book stays as it was.
    } finally {
      isRunning.current = false;
    }
  };
}
