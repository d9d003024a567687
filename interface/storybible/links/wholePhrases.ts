/** Finds names in a text as whole phrases: "Tamsin" stands in "Tamsin's", and not in "Tamsinna". */

export const collapseWhiteSpace = (text: string): string => text.replace(/\s+/g, ' ').trim();

const escapeRegExp = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** The phrase in a regular expression with the flags "iu"; its spaces stand for white space of any kind and length. */
export const phrasePattern = (phrase: string): string =>
  collapseWhiteSpace(phrase).split(' ').map(escapeRegExp).join('\\s+');

/** Neither letter, number nor "_" may touch what `patterns` find; of several the first that fits holds. */
export const wholePhraseExpression = (patterns: readonly string[]): RegExp =>
  new RegExp(`(?<![\\p{L}\\p{N}_])(?:${patterns.join('|')})(?![\\p{L}\\p{N}_])`, 'giu');

/** Equal for all that a search without regard to case takes for the same; "ß", "ẞ" and the final sigma included. */
const fold = (text: string) => text.toLowerCase().toUpperCase().toLowerCase().replaceAll('ς', 'σ');

/** One text is searched for thousands of names: most of them are ruled out by their first word, a hundred times faster. */
let searched = { text: '', folded: '' };
function mayHold(text: string, phrase: string): boolean {
  if (searched.text !== text) searched = { text, folded: fold(text) };
  return searched.folded.includes(fold(phrase.split(' ', 1)[0] ?? ''));
}

/** Where the phrase begins in the text, each time that it stands there. */
export function findWholePhraseOccurrences(text: string, phrase: string): number[] {
  const words = collapseWhiteSpace(phrase);
  if (!words || !mayHold(text, words)) return [];
  return [...text.matchAll(wholePhraseExpression([phrasePattern(words)]))].map(({ index }) => index);
}
