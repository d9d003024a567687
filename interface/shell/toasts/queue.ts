export type ToastTone = 'success' | 'info' | 'error';

export interface Toast {
  id: string;
  message: string;
  tone: ToastTone;
  /** An achievement carries an award. */
  variant?: 'achievement';
  /** While a toast with this key is shown, no second one joins it. */
  dedupeKey?: string;
}

/** Milliseconds until a toast goes by itself. */
export const TOAST_TIMEOUT_MS: Record<ToastTone, number> = { success: 10_000, info: 9_000, error: 12_000 };

export const limitVisibleToasts = (toasts: readonly Toast[]): readonly Toast[] => toasts.slice(-4);

export const enqueueToast = (toasts: readonly Toast[], toast: Toast): readonly Toast[] =>
  toast.dedupeKey && toasts.some((shown) => shown.dedupeKey === toast.dedupeKey)
    ? toasts
    : limitVisibleToasts([...toasts, toast]);
