import type { ShellWindow } from '../../shell';
import { findControllers } from '../find';

/** Who asks: the `this` of every handler. Only the main window's own page can ask at all. */
export interface Sender {
  /** Parent of the dialogs that the request opens; its id tells one page from another. */
  readonly window: ShellWindow;
}

/** False for a page that was never a main window, or is one no more. */
export const isMainWindow = ({ window }: Sender): boolean => findControllers.has(window.id);
