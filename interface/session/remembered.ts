/**
 * Local storage for view preferences and drafts. If it is full or disabled, errors are ignored and nothing is stored:
 * these values may get lost.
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
    // local storage is full or disabled
  }
}

/** A stored preference with a fixed set of values. Returns `otherwise` if none or an unknown one is stored. */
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
