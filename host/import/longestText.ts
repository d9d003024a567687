/** The limit for an imported text, in bytes. Portable exports have the same one. "War and Peace" has a fifth of it. */
const LONGEST_TEXT = 16 * 2 ** 20;

export const TOO_LONG = 'It is too long.';

export const isTooLong = (html: string): boolean => Buffer.byteLength(html) > LONGEST_TEXT;

/** The limit for one import. Storing this many chapters blocks the host process for some seconds. */
export const MOST_CHAPTERS = 20_000;
