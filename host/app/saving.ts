import { isResponsive } from '../database/registry/unresponsiveFolders';
import type { ShellWindow } from '../shell';
import { translate } from '../shell/language';
import { appState } from './appState';

const flushLimitMs = 30_000;

/** Makes the page try to save the text typed last. */
async function flushRendererPendingSave(window: ShellWindow): Promise<void> {
  if (window.alive)
    await window.call('__lorewickFlushPendingSave', [], { timeoutMs: flushLimitMs }).catch(() => {});
}

/** If another program has replaced the library's file, puts what this host saved into a copy. False if that fails. */
async function keepWhatWasSaved(): Promise<boolean> {
  const { database } = appState;
  // A network drive that is off must not keep the window open.
  if (!database || !(await isResponsive(database.workspacePath))) return true;
  return database.keepWhatWasSaved().then(
    () => true,
    () => false,
  );
}

/** Makes the page save the text typed last. Returns false if some is still unsaved, true if the window is gone. */
export async function saveTypedText(window: ShellWindow): Promise<boolean> {
  await flushRendererPendingSave(window);
  if (!window.alive) return true;
  const isPending = await window
    .call('__lorewickHasPendingSave', [], { timeoutMs: 5000 })
    .catch(() => window.alive); // a page that doesn't respond may still have unsaved text
  return isPending !== true && (await keepWhatWasSaved());
}

/** Turns the page's input on or off: what is typed after the last save would be lost with the window. */
export const setInputEnabled = (window: ShellWindow, isEnabled: boolean): Promise<unknown> =>
  window.call('__lorewickTakeInput', [isEnabled], { timeoutMs: 5000 }).catch(() => {});

/** Saves the text before the window closes. If that fails, the author is asked. False keeps the window open. */
export async function saveBeforeClosing(window: ShellWindow): Promise<boolean> {
  if (await saveTypedText(window)) return true;
  const answer = await appState.shell.messageBox({
    kind: 'warning',
    title: 'The Lorewick',
    message: translate('Your last changes could not be saved.'),
    buttons: [translate('Keep open'), translate('Close anyway')],
    defaultButton: 0,
    cancelButton: 0,
  });
  return answer === 1;
}
