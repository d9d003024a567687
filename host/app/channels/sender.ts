import type { ShellWindow } from '../../shell';
import { findControllers } from '../find';

/** Who has sent a request: `this` in every handler. Only the main window's own page can send any. */
export interface Sender {
  /** The window whose page has sent the request. Its ID belongs to no later window. */
  readonly window: ShellWindow;
}

/** False once the window is closed. */
export const isMainWindow = ({ window }: Sender): boolean => findControllers.has(window.id);
