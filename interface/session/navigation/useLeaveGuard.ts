import { useEffect } from 'react';
import type { LeaveGuard } from './leaveSlots';

interface Guarded {
  canLeave: LeaveGuard;
  /** The window neither closes nor reloads over unsaved changes. */
  holdWindow(event: BeforeUnloadEvent): void;
  /** The page is left. */
  leave?(): void;
}

/** Asks `screen` before the author leaves its page or closes the window. `register` belongs to a slot of leaveSlots.ts. */
export function useLeaveGuard(register: (guard: LeaveGuard) => () => void, screen: Guarded): void {
  useEffect(() => {
    const uninstall = register(screen.canLeave);
    window.addEventListener('beforeunload', screen.holdWindow);
    return () => {
      uninstall();
      window.removeEventListener('beforeunload', screen.holdWindow);
      screen.leave?.();
    };
  }, [register, screen]);
}
