interface TextMatch {
  start: number;
  /** The offset after the last character of the match. */
  end: number;
}

/**
 * Finds all matches of a query in a text, ignoring case. White space in the query matches white space of any kind and
 * length.
 */
export function findTextMatches(text: string, query: string): TextMatch[] {
  const pattern = findPattern(query);
  if (!pattern) return [];
  return Array.from(text.matchAll(pattern), ({ index, 0: found }) => ({
    start: index,
    end: index + found.length,
  }));
}

/** Null for a blank query. */
function findPattern(query: string): RegExp | null {
  if (!query.trim()) return null;
  // With the flag "u", case is ignored as Unicode defines it: a Greek final sigma matches a normal one.
  const pattern = query.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&').replace(/\s+/g, '\\s+');
  // A match may start only at the first of several blanks: tried at each, a long run takes quadratic time.
  return new RegExp(pattern.replace(/^(?=\\s)/, '(?<!\\s)'), 'giu');
}

/** The index of the next or previous match; wraps around at both ends. -1 if there is none. */
export function nextFindIndex(current: number, total: number, forward: boolean): number {
  if (total === 0) return -1;
  return forward ? (current + 1 + total) % total : (current - 1 + total) % total;
}
