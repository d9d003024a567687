const LONGEST = 256;

/** An older tag as one line; it may hold whatever a file brought along. */
export const olderTagText = (text: string): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it looks for
  text.replace(/[\u0000-\u001f\u007f]/g, ' ').slice(0, LONGEST);
