export { confirmDestructiveAction } from './confirm';
export type { ToastTone } from './queue';
export { type ToastContextValue, ToastProvider, useToast } from './ToastProvider';
