import type { Lorewick } from '../../shared/bridge';

declare global {
  interface Window {
    /** The interface's only way to the host. */
    readonly lorewick: Lorewick;
  }
}
