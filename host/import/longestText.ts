/** In bytes. Portable copies have the same limit for a text, and the longest novels reach a fifth of it. */
const LONGEST_TEXT = 16 * 2 ** 20;

export const TOO_LONG = 'It is too long.';

export const isTooLong = (html: string): boolean => Buffer.byteLength(html) > LONGEST_TEXT;

/** The limit for one import, which blocks the host for some seconds. The longest serials have a tenth of it. */
export const MOST_CHAPTERS = 20_000;
