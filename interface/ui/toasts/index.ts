export type {} from './queue';
export { type ToastContextValue, ToastProvider, useToast } from './ToastProvider';
