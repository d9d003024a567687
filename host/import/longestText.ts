/** The limit for an imported text, in bytes. Portable copies can't hold more. "War and Peace" has a fifth. */
const LONGEST_TEXT = 16 * 2 ** 20;

export const TOO_LONG = 'It is too long.';

export const isTooLong = (html: string): boolean => Buffer.byteLength(html) > LONGEST_TEXT;

/** The limit for one import: storing so many blocks the host for some seconds. */
export const MOST_CHAPTERS = 20_000;
