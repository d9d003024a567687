import type { ShellWindow } from '../../shell';
import { findControllers } from '../find';

/** Who has sent a request: `this` in every handler. Only the main window's own page can send any. */
export interface Sender {
  /** The parent of the dialogs that the request opens. Its ID distinguishes one page from another. */
  readonly window: ShellWindow;
}

/** False once the window is closed. */
export const isMainWindow = ({ window }: Sender): boolean => findControllers.has(window.id);
