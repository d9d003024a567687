/** Finds names in a text as whole phrases: "Tamsin" stands in "Tamsin's", and not in "Tamsinna". */

export const collapseWhiteSpace = (text: string): string => text.replace(/\s+/g, ' ').trim();

const escapeRegExp = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** A pattern for regular expressions with the flags "iu". Each space matches white space of any kind and length. */
export const phrasePattern = (phrase: string): string =>
  collapseWhiteSpace(phrase).split(' ').map(escapeRegExp).join('\\s+');

/** Finds `patterns` where no letter, number or "_" comes right before or after. The first pattern that matches wins. */
export const wholePhraseExpression = (patterns: readonly string[]): RegExp =>
  new RegExp(`(?<![\\p{L}\\p{N}_])(?:${patterns.join('|')})(?![\\p{L}\\p{N}_])`, 'giu');

/** Folds case at least as far as a case-insensitive search, which takes "ß" for "ẞ" and "ς" for "σ". */
const fold = (text: string) => text.toLowerCase().toUpperCase().toLowerCase().replaceAll('ς', 'σ');

/** Cache: a text is searched for thousands of names, and most are ruled out because their first word isn't in it. */
let searched = { text: '', folded: '' };
function mayContain(text: string, phrase: string): boolean {
  if (searched.text !== text) searched = { text, folded: fold(text) };
  return searched.folded.includes(fold(phrase.split(' ', 1)[0] ?? ''));
}

/** Returns the position of each occurrence of the phrase in the text. */
export function findWholePhraseOccurrences(text: string, phrase: string): number[] {
  const words = collapseWhiteSpace(phrase);
  if (!words || !mayContain(text, words)) return [];
  return [...text.matchAll(wholePhraseExpression([phrasePattern(words)]))].map(({ index }) => index);
}
