import { answers } from '../database/registry/silentFolders';
import type { ShellWindow } from '../shell';
import { say } from '../shell/language';
import { session } from './session';

const flushLimitMs = 30_000;

/** Has the page write what the author typed last; never fails. True when the page said so in time. */
async function flushRendererPendingSave(window: ShellWindow): Promise<boolean> {
  if (!window.alive) return true;
  try {
    await window.call('__lorewickFlushPendingSave', [], { timeoutMs: flushLimitMs });
    return true;
  } catch {
    return false;
  }
}

/** Whether all that was saved is in a file: a sync program may have put an older one in its place. */
async function keepWhatWasSaved(): Promise<boolean> {
  const { database } = session;
  // A drive that is off would hold the window.
  if (!database || !(await answers(database.workspacePath))) return true;
  return database.keepWhatWasSaved().then(
    () => true,
    () => false,
  );
}

/** Has the page write what the author typed last. False when something is still unsaved. */
export async function saveTypedText(window: ShellWindow): Promise<boolean> {
  const isFlushed = await flushRendererPendingSave(window);
  if (!window.alive) return true;
  const isPending = await window
    .call('__lorewickHasPendingSave', [], { timeoutMs: 5000 })
    // A page that no longer answers holds whatever was typed last.
    .catch(() => !isFlushed);
  return isPending !== true && (await keepWhatWasSaved());
}

/** Whether the page takes what the author types: after the last save it would be lost with the window. */
export const takeInput = (window: ShellWindow, isTaken: boolean): Promise<unknown> =>
  window.call('__lorewickTakeInput', [isTaken], { timeoutMs: 5000 }).catch(() => {});

/** Makes the window's text safe before it closes. False: something is unsaved and the author keeps the window. */
export async function saveBeforeClosing(window: ShellWindow): Promise<boolean> {
  if (await saveTypedText(window)) return true;
  const answer = await session.shell.messageBox({
    kind: 'warning',
    title: 'The Lorewick',
    message: say('Your last changes could not be saved.'),
    buttons: [say('Keep open'), say('Close anyway')],
    defaultButton: 0,
    cancelButton: 0,
  });
  return answer === 1;
}
