import { foldText } from '../text/fold';

const LONGEST_TAG_NAME = 80;

/** A tag's name as it is shown, and its key. Names with the same key are the same tag, as "Straße" and "STRASSE". */
interface TagName {
  name: string;
  normalizedName: string;
}

export const hasControlCharacters = (text: string): boolean =>
  [...text].some((character) => character < ' ' || character === '\u007f');

export function normalizeTagName(value: unknown): TagName {
  const name = typeof value === 'string' ? value.trim().normalize('NFC') : '';
  if (!name || [...name].length > LONGEST_TAG_NAME || hasControlCharacters(name)) {
    throw new Error('TAGS_INVALID_NAME');
  }
  return { name, normalizedName: foldTagName(name) };
}

/** Returns the key of a tag's name. Converts it to upper case first, because only that turns "ß" into "SS". */
export const foldTagName = (text: string): string =>
  text.trim().normalize('NFC').toUpperCase().toLowerCase().normalize('NFC');

/** Normalizes a tag's name or a part of it for searching. In contrast to the key, accents don't matter. */
export const foldForTagSearch = (text: string): string => foldText(foldTagName(text));
