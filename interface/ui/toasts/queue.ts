export type ToastTone = 'success' | 'info' | 'error';

export interface Toast {
  id: string;
  message: string;
  tone: ToastTone;
  /** An achievement carries an award. */
  variant?: 'achievement';
  /** While a toast with this key is shown, no second one joins it. */
  dedupeKey?: string;
  /** It stays until the author closes it. */
  lasting?: boolean;
  /** What can be done about it; the toast goes then. */
  action?: { label: string; run(): void };
  /** The author has closed it: it did not go by itself, nor with the window. */
  onClose?: () => void;
}

/** Milliseconds until a toast goes by itself. */
export const TOAST_TIMEOUT_MS: Record<ToastTone, number> = { success: 10_000, info: 9_000, error: 12_000 };

/**
 * The first save in a large library brings achievements by the dozen. Each has this long before the next one takes its
 * place, and only the last four wait for a turn.
 */
export const ACHIEVEMENT_TURN_MS = 4_000;

/** Nobody is congratulated in the middle of a sentence: achievements wait until the author has paused for so long. */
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
