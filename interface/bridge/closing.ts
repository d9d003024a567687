import { holdInput } from '../ui/holdInput';
import { ask } from './requests';

/**
 * The window cannot be held open by the host, only by the page: every close is refused here, and the host
 * closes for good once the author's text is safe. A form that refuses as well must keep the window.
 */
let isRefused = false;

function holdWindow(event: Event): void {
  isRefused = false;
  if (event.isTrusted) event.preventDefault();
  // From here on a refusal is a form's own: the listeners after this one speak for it.
  const refuse = () => {
    // Whether a reload may go on the host decides while this page stands still: it has to know before.
    if (event.isTrusted && !isRefused) ask('shell:unload-refused', []).catch(() => {});
    isRefused = true;
  };
  Object.defineProperty(event, 'preventDefault', { value: refuse });
  Object.defineProperty(event, 'returnValue', { get: () => '', set: refuse });
}

/** Whether a form would refuse a close now. It then puts the focus where the author has to go on. */
function unloadRefused(): boolean {
  if (release) document.body.inert = false;
  dispatchEvent(new Event('beforeunload', { cancelable: true }));
  if (release && !isRefused) document.body.inert = true;
  return isRefused;
}

let release: (() => void) | null = null;

/** What is typed after the last save would go with the window. */
function takeInput(isTaken: boolean): void {
  if (!isTaken) release ??= holdInput();
  else {
    release?.();
    release = null;
  }
}

export function installClosing(): void {
  addEventListener('beforeunload', holdWindow, true);
  globalThis.__lorewickUnloadRefused = unloadRefused;
  globalThis.__lorewickTakeInput = takeInput;
}
