import { useEffect, useRef } from 'react';

/** The window neither closes nor reloads over a form that has been filled in. */
export function useHeldWindow(isHeld: boolean, onRefused: () => void): void {
  const refuse = useRef(onRefused);
  useEffect(() => {
    refuse.current = onRefused;
  });
  useEffect(() => {
    if (!isHeld) return;
    const hold = (event: BeforeUnloadEvent) => {
      event.preventDefault();
      refuse.current();
    };
    window.addEventListener('beforeunload', hold);
    return () => window.removeEventListener('beforeunload', hold);
  }, [isHeld]);
}
