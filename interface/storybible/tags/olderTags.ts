const LONGEST = 256;

/** A free-text tag of an earlier version as one short line. It may contain anything, line breaks too. */
export const olderTagText = (text: string): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it replaces
  text.replace(/[\u0000-\u001f\u007f]/g, ' ').slice(0, LONGEST);
