/**
 * What the window remembers in local storage, where losing it harms nobody: full or switched off, the storage answers
 * nothing and a choice lasts until the page is left.
 */
export function readRemembered(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function remember(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
  } catch {
    // as above
  }
}

/** One of a few values; anything else that is stored counts as `otherwise`. */
export const rememberedChoice = <Choice extends string>(
  key: string,
  choices: readonly Choice[],
  otherwise: Choice,
) => ({
  read(): Choice {
    const stored = readRemembered(key);
    return choices.find((choice) => choice === stored) ?? otherwise;
  },
  write: (choice: Choice): void => remember(key, choice),
});
