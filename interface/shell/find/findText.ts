interface TextMatch {
  start: number;
  /** Exclusive. */
  end: number;
}

/**
 * The places of a query in a text. White space in the query stands for white space of any kind and length; all else
 * stands for itself, whatever its case.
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
  // "u" folds case by Unicode: a final sigma is a sigma.
  const pattern = query.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&').replace(/\s+/g, '\\s+');
  // Blanks from the first on only: begun at each, a long run would be read over and over.
  return new RegExp(pattern.replace(/^(?=\\s)/, '(?<!\\s)'), 'giu');
}

/** Steps through the matches and goes round at both ends; -1 when there is none. */
export function nextFindIndex(current: number, total: number, forward: boolean): number {
  if (total === 0) return -1;
  return forward ? (current + 1 + total) % total : (current - 1 + total) % total;
}
