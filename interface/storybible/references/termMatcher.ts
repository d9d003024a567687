import { collapseWhiteSpace, phrasePattern, wholePhraseExpression } from '../links/wholePhrases';

export interface TermMatch {
  index: number;
  /** The match as written in the text; it may differ from the term in case and white space. */
  text: string;
}

/** A whole word, or one other character. */
const TOKEN = /[\p{L}\p{N}_]+|\S/gu;

/**
 * Returns a function that finds the terms in a text as whole phrases. Where several match, the longest wins. At each
 * word only the terms that begin with it are tried: one pattern for thousands of names would be far slower.
 */
export function buildTermMatcher(terms: Iterable<string>): (text: string) => Generator<TermMatch> {
  const byFirstToken = new Map<string, RegExp[]>();
  const longestFirst = [...new Set([...terms].map(collapseWhiteSpace))].sort(
    (one, next) => next.length - one.length,
  );
  for (const term of longestFirst) {
    const first = term.match(TOKEN)?.[0].toLowerCase();
    if (first === undefined) continue;
    const pattern = new RegExp(wholePhraseExpression([phrasePattern(term)]), 'iuy');
    const others = byFirstToken.get(first);
    if (others) others.push(pattern);
    else byFirstToken.set(first, [pattern]);
  }
  return function* findTerms(text) {
    let end = 0;
    for (const { 0: token, index } of text.matchAll(TOKEN)) {
      if (index < end) continue;
      for (const pattern of byFirstToken.get(token.toLowerCase()) ?? []) {
        pattern.lastIndex = index;
        const found = pattern.exec(text)?.[0];
        if (found === undefined) continue;
        yield { index, text: found };
        end = index + found.length;
        break;
      }
    }
  };
}
