import { useDeferredValue } from 'react';

/**
 * As many entries as a large window shows at first. The rest follows while one looks: the page opens at once, however
 * long it is.
 */
export function useProgressiveList<Entry>(entries: Entry[], count: number): Entry[] {
  const isWhole = useDeferredValue(true, false);
  return isWhole ? entries : entries.slice(0, count);
}
