export { chromiumShell as createShell } from './chromium/shell';
export type * from './port';
