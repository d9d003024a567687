import { foldText } from '../text/fold';

const LONGEST_TAG_NAME = 80;

/** The name as it is shown and the key by which two names are the same tag: "Straße" and "STRASSE" are. */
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

/** Upper case first: it expands "ß" to "SS", which lower case alone would leave. */
export const foldTagName = (text: string): string =>
  text.trim().normalize('NFC').toUpperCase().toLowerCase().normalize('NFC');

/** For searching a part of a name, also without its accents. */
export const foldForTagSearch = (text: string): string => foldText(foldTagName(text));
