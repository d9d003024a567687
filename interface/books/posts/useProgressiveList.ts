import { useDeferredValue } from 'react';

/**
 * Returns the first `count` entries, enough to fill a large window, and all of them in a deferred second render. This
 * way even a long page opens at once.
 */
export function useProgressiveList<Entry>(entries: Entry[], count: number): Entry[] {
  const isWhole = useDeferredValue(true, false);
  return isWhole ? entries : entries.slice(0, count);
}
