import { pressedLetter } from '../ui/shortcuts';

type Pressed = Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey' | 'altKey' | 'metaKey' | 'ctrlKey'>;

/** Keys that browsers use for shortcuts: with a modifier, function keys and browser keys. */
const possibleShortcut = /^(mod\+|alt\+|shift\+escape|(shift\+)?(f\d|browser))/;
/**
 * Shortcuts that stay with the browser: editing text, zoom, full screen, opening a list or a menu, closing the window.
 * Others could open a second window, or reload or leave the page.
 */
const allowedShortcuts = [
  /^mod\+([acwxy0]|insert|enter|delete)$/,
  /^mod\+(shift\+)?([vz=+_-]|arrow\w+|home|end|backspace)$/,
  /^alt\+(\d|arrowup|arrowdown|backspace|f4| )$/,
  /^(f11|shift\+f10)$/,
];
const allowedOnMac = /^mod\+([hmq`]|alt\+h)$/;

/** The keys as "mod+shift+t"; "" for AltGr and Option, which write characters, and Control+Command, used by macOS. */
function keyName(event: Pressed, isMac: boolean): string {
  const mod = isMac ? event.metaKey : event.ctrlKey;
  if ((event.altKey && mod !== isMac) || (isMac && event.ctrlKey && event.metaKey)) return '';
  const modifiers = `${mod ? 'mod+' : ''}${event.altKey ? 'alt+' : ''}${event.shiftKey ? 'shift+' : ''}`;
  return modifiers + (pressedLetter(event) || event.key.toLowerCase());
}

export function mayReachBrowser(event: Pressed, isMac: boolean): boolean {
  const name = keyName(event, isMac);
  if (!possibleShortcut.test(name)) return true;
  return allowedShortcuts.some((keys) => keys.test(name)) || (isMac && allowedOnMac.test(name));
}

/** Prevents the browser's default, but hides that from the editor, which ignores events with a prevented default. */
function keepFromBrowser(event: Event): void {
  event.preventDefault();
  let isUsed = false;
  const use = () => {
    isUsed = true;
  };
  Object.defineProperties(event, {
    defaultPrevented: { get: () => isUsed },
    preventDefault: { value: use },
  });
}

/** Browsers have one undo history for the whole page. This keeps undo from changing a field without the focus. */
function keepUndoInField(): void {
  addEventListener(
    'beforeinput',
    (event) => {
      if (event.inputType.startsWith('history') && event.target !== document.activeElement)
        event.preventDefault();
    },
    true,
  );
}

/**
 * A key that is held with Ctrl repeats, and goes on when Ctrl is released first. After Ctrl+Z, it would write a "z", and
 * nothing could be redone any more.
 */
function keepHeldShortcutsFromWriting(): void {
  let shortcut: string | null = null;
  addEventListener(
    'keydown',
    (event) => {
      const hasModifier = event.ctrlKey || event.metaKey;
      if (!event.repeat) shortcut = hasModifier ? event.code : null;
      else if (!hasModifier && event.code === shortcut && event.key.length === 1) event.preventDefault();
    },
    true,
  );
}

export function swallowBrowserKeys(isMac: boolean): void {
  keepUndoInField();
  keepHeldShortcutsFromWriting();
  // In the capture phase: a view that stops the event would otherwise let the browser have the key.
  addEventListener('keydown', (event) => !mayReachBrowser(event, isMac) && keepFromBrowser(event), true);
}
