import type { ShellWindow } from '../../shell';

/** Who asks: the `this` of every handler. Only the main window's own page can ask at all. */
export interface Sender {
  /** Parent of the dialogs that the request opens; its id tells one page from another. */
  readonly window: ShellWindow;
}
