import { useEffect } from 'react';

/** Calls `listener` for each event of this name on the window. */
export function useWindowEvent(name: string, listener: () => void): void {
  useEffect(() => {
    window.addEventListener(name, listener);
    return () => window.removeEventListener(name, listener);
  }, [name, listener]);
}
