/** Splits a text into words in lower case, without punctuation. Apostrophes inside words are kept, as "'". */
export const wordsOf = (text: string): string[] =>
  text
    .toLowerCase()
    .replaceAll('’', "'")
    .match(/[\p{L}\p{M}\p{N}]+(?:'[\p{L}\p{M}\p{N}]+)*/gu) ?? [];

/** Greek words that are too common to say anything about a text. */
export const GREEK_STOP_WORDS: readonly string[] = `
  ο η το οι τα του της των τον τη την τις τους στο στη στην στον στα στις στους ένα ένας μια μία
  και κι ή αλλά αν όταν σαν πως που ότι ώστε γιατί με σε από για ως να θα ας δεν δε μην μη
  είναι ήταν είχε έχει μου σου μας σας αυτό αυτή αυτός`
  .trim()
  .split(/\s+/);
