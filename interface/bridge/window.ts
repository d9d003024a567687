import type { Lorewick } from '../../shared/bridge';

declare global {
  interface Window {
    /** Sends requests to the host, and subscribes to its events. */
    readonly lorewick: Lorewick;
  }
}
