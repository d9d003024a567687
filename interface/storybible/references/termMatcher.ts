import { collapseWhiteSpace, phrasePattern, wholePhraseExpression } from '../links/wholePhrases';

export interface TermMatch {
  index: number;
  /** As it stands in the text. */
  text: string;
}

/** A whole word, or one sign. */
const PIECE = /[\p{L}\p{N}_]+|\S/gu;

/**
 * Finds the terms as whole phrases, from left to right; where several begin, the longest that fits holds. Only the
 * terms that begin with the word at hand are tried: one expression for thousands of names takes minutes for a book.
 */
export function buildTermMatcher(terms: Iterable<string>): (text: string) => Generator<TermMatch> {
  const byFirstPiece = new Map<string, RegExp[]>();
  const longestFirst = [...new Set([...terms].map(collapseWhiteSpace))].sort(
    (one, next) => next.length - one.length,
  );
  for (const term of longestFirst) {
    const first = term.match(PIECE)?.[0].toLowerCase();
    if (first === undefined) continue;
    const atPlace = new RegExp(wholePhraseExpression([phrasePattern(term)]), 'iuy');
    const others = byFirstPiece.get(first);
    if (others) others.push(atPlace);
    else byFirstPiece.set(first, [atPlace]);
  }
  return function* findTerms(text) {
    let end = 0;
    for (const { 0: piece, index } of text.matchAll(PIECE)) {
      if (index < end) continue;
      for (const atPlace of byFirstPiece.get(piece.toLowerCase()) ?? []) {
        atPlace.lastIndex = index;
        const found = atPlace.exec(text)?.[0];
        if (found === undefined) continue;
        yield { index, text: found };
        end = index + found.length;
        break;
      }
    }
  };
}
