export type ToastTone = 'success' | 'info' | 'error';

export interface Toast {
  id: string;
  message: string;
  tone: ToastTone;
  /** An achievement has an award icon, and replaces the one shown before. */
  variant?: 'achievement';
  /** While a toast with this key is shown, another one with the same key is dropped. */
  dedupeKey?: string;
  /** The toast has no timeout: it stays until the author closes it. */
  lasting?: boolean;
  /** A button, which also closes the toast. */
  action?: { label: string; run(): void };
  /** Called only if the author closes the toast, not after a timeout. */
  onClose?: () => void;
}

/** Milliseconds until a toast disappears. */
export const TOAST_TIMEOUT_MS: Record<ToastTone, number> = { success: 10_000, info: 9_000, error: 12_000 };

/**
 * The first save in a large library may unlock dozens of achievements. They are shown one by one at this interval, and
 * only the last four are queued.
 */
export const ACHIEVEMENT_INTERVAL_MS = 4_000;

/** Achievements don't interrupt the author: they wait for a pause in typing of this length. */
export const WRITING_PAUSE_MS = 4_000;

export function limitVisibleToasts(toasts: readonly Toast[]): readonly Toast[] {
  const newest = toasts.filter(({ lasting }) => !lasting).slice(-4);
  return toasts.filter((toast) => toast.lasting || newest.includes(toast));
}

export function enqueueToast(toasts: readonly Toast[], toast: Toast): readonly Toast[] {
  if (toast.dedupeKey && toasts.some((shown) => shown.dedupeKey === toast.dedupeKey)) return toasts;
  const stay = toasts.filter(({ variant }) => !variant || variant !== toast.variant);
  return limitVisibleToasts([...stay, toast]);
}
