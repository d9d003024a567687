import { blockInput } from '../ui/blockInput';
import { sendRequest } from './requests';

/**
 * Only the page can keep its window open, not the host. So it refuses every `beforeunload`, and the host closes the
 * window once everything is saved. `isRefused` is true if an unsaved form refuses too: then the window stays open.
 */
let isRefused = false;

function refuseUnload(event: Event): void {
  isRefused = false;
  if (event.isTrusted) event.preventDefault();
  // Replaces the event's `preventDefault`, which the later listener for unsaved forms calls to keep the window open.
  const refuse = () => {
    // The host decides about a reload while this page is blocked, so it has to know of the refusal before.
    if (event.isTrusted && !isRefused) sendRequest('shell:unload-refused', []).catch(() => {});
    isRefused = true;
  };
  Object.defineProperty(event, 'preventDefault', { value: refuse });
  Object.defineProperty(event, 'returnValue', { get: () => '', set: refuse });
}

/** Whether an unsaved form refuses to be closed now. Such a form shows why. */
function unloadRefused(): boolean {
  if (releaseInput) document.body.inert = false; // in an inert page, the unsaved form could not take the focus
  dispatchEvent(new Event('beforeunload', { cancelable: true }));
  if (releaseInput && !isRefused) document.body.inert = true;
  return isRefused;
}

let releaseInput: (() => void) | null = null;

/** Turns the page's input off while the window closes: what is typed after the last save would be lost. */
function setInputEnabled(isEnabled: boolean): void {
  if (!isEnabled) releaseInput ??= blockInput();
  else {
    releaseInput?.();
    releaseInput = null;
  }
}

export function installClosing(): void {
  addEventListener('beforeunload', refuseUnload, true);
  globalThis.__lorewickUnloadRefused = unloadRefused;
  globalThis.__lorewickTakeInput = setInputEnabled;
}
