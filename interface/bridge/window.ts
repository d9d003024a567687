import type { Lorewick } from '../../shared/bridge';

declare global {
  interface Window {
    /** The interface's only connection to the host. */
    readonly lorewick: Lorewick;
  }
}
