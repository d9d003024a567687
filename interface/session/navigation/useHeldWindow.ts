import { useEffect, useEffectEvent } from 'react';

/** The window neither closes nor reloads over a form that has been filled in. */
export function useHeldWindow(isHeld: boolean, onRefused: () => void): void {
  const refuse = useEffectEvent(onRefused);
  useEffect(() => {
    if (!isHeld) return;
    const hold = (event: BeforeUnloadEvent) => {
      event.preventDefault();
      refuse();
    };
    window.addEventListener('beforeunload', hold);
    return () => window.removeEventListener('beforeunload', hold);
  }, [isHeld]);
}
