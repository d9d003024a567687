import { pressedLetter } from '../ui/shortcuts';

type Pressed = Pick<KeyboardEvent, 'key' | 'code' | 'shiftKey' | 'altKey' | 'metaKey' | 'ctrlKey'>;

/** With a modifier, or a key of its own, a press may mean something to the browser. */
const mayMeanBrowser = /^(mod\+|alt\+|shift\+escape|(shift\+)?(f\d|browser))/;
/**
 * What the browser keeps: editing text, zooming, filling the screen, opening a list or a menu, closing the window.
 * Everything else would open a window beside ours, load the page anew, leave it or end it.
 */
const browserKeeps = [
  /^mod\+([acwxy0]|insert|enter|delete)$/,
  /^mod\+(shift\+)?([vz=+_-]|arrow\w+|home|end|backspace)$/,
  /^alt\+(\d|arrowup|arrowdown|backspace|f4| )$/,
  /^(f11|shift\+f10)$/,
];
const macKeeps = /^mod\+([hmq`]|alt\+h)$/;

/** "mod+shift+t"; empty for what is the system's: AltGr and Option write characters, Control and Command are a Mac's own. */
function keyName(event: Pressed, isMac: boolean): string {
  const mod = isMac ? event.metaKey : event.ctrlKey;
  if ((event.altKey && mod !== isMac) || (isMac && event.ctrlKey && event.metaKey)) return '';
  const modifiers = `${mod ? 'mod+' : ''}${event.altKey ? 'alt+' : ''}${event.shiftKey ? 'shift+' : ''}`;
  return modifiers + (pressedLetter(event) || event.key.toLowerCase());
}

export function mayReachBrowser(event: Pressed, isMac: boolean): boolean {
  const name = keyName(event, isMac);
  if (!mayMeanBrowser.test(name)) return true;
  return browserKeeps.some((keys) => keys.test(name)) || (isMac && macKeeps.test(name));
}

/** The interface still gets a fresh event: its editor passes over one whose default is already prevented. */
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

/** The browser has one history for the whole page: it would take back what was typed in another field. */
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

export function swallowBrowserKeys(isMac: boolean): void {
  keepUndoInField();
  // Before any view: one that stops the event would otherwise let the key through.
  addEventListener('keydown', (event) => !mayReachBrowser(event, isMac) && keepFromBrowser(event), true);
}
