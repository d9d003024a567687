/**
 * The Latin letter of a pressed key. Greek and Cyrillic layouts type other letters: for them, the key's position on the
 * keyboard decides.
 */
export function pressedLetter({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  if (/^[a-z]$/i.test(key)) return key.toLowerCase();
  return /^\P{ASCII}$/u.test(key) ? (/^Key([A-Z])$/.exec(code)?.[1]?.toLowerCase() ?? '') : '';
}

type Pressed = Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey' | 'altKey' | 'metaKey' | 'ctrlKey'>;

export const isFindShortcut = (event: Pressed, platform: string): boolean =>
  pressedLetter(event) === 'f' &&
  !event.shiftKey &&
  !event.altKey &&
  (platform === 'darwin' ? event.metaKey && !event.ctrlKey : event.ctrlKey);

/** Ctrl or Cmd with K or T, on every system. Shift and Alt don't matter. */
export const isSearchShortcut = (event: Pressed): boolean =>
  (event.metaKey || event.ctrlKey) && ['k', 't'].includes(pressedLetter(event));

/** The shortcuts as the interface shows them, with the key names of the author's system. */
export const SHORTCUTS = navigator.platform.toUpperCase().includes('MAC')
  ? { search: '⌘T / ⌘K', focusMode: '⌘⇧F' }
  : { search: 'Ctrl+T / Ctrl+K', focusMode: 'Ctrl+Shift+F' };
