/** A portable copy takes no longer text back; the longest novels have a fifth of it. */
const LONGEST_TEXT = 16 * 2 ** 20;

export const TOO_LONG = 'It is too long.';

export const isTooLong = (html: string): boolean => Buffer.byteLength(html) > LONGEST_TEXT;

/** What one import stores at most: the host is silent meanwhile, for a few seconds. The longest serials have a tenth. */
export const MOST_CHAPTERS = 20_000;
