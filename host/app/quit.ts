import { setTimeout as wait } from 'node:timers/promises';
import { answers, lastAnswers, WAKING_MS } from '../database/registry/silentFolders';
import type { ShellWindow } from '../shell';
import { whenInstalled } from './linux';
import { saveBeforeClosing, takeInput } from './saving';
import { closeDatabase, firstWindow, session } from './session';
import { mayStopWork } from './unfinishedWork';
import {
  installWaitingUpdate,
  isInstallDueOnQuit,
  isPreparingUpdate,
  isQuittingForUpdate,
} from './updateInstall';

let isQuitting = false;

const closed = (window: ShellWindow) =>
  new Promise<void>((resolve) => {
    if (window.alive) window.onClosed(resolve);
    else resolve();
  });

/** What the window's close button does. */
export function holdForSaving(window: ShellWindow): 'close' | 'hold' {
  if (isQuittingForUpdate()) return 'close';
  const close = isInstallDueOnQuit() || isPreparingUpdate() ? flushAndQuitApp() : closeAfterSaving(window);
  close.catch((error) => console.error(error));
  return 'hold';
}

let closing: Promise<boolean> | null = null;
session.shell.holdStartsWhile(() => closing !== null);

/** False when the author keeps the window. A second press of the button joins the first. */
function closeAfterSaving(window: ShellWindow): Promise<boolean> {
  closing ??= (async () => {
    await takeInput(window, false);
    // Saved last: an answer may take minutes. A form that was being saved may have failed.
    const mayClose =
      (await mayStopWork()) && (await saveBeforeClosing(window)) && !(await window.refusesClose());
    if (!mayClose) {
      await takeInput(window, true);
      return false;
    }
    const gone = closed(window);
    window.close();
    await gone;
    return true;
  })().finally(() => {
    closing = null;
  });
  return closing;
}

/**
 * Ends the application once its window has really closed: a form that wants to be finished first keeps it, and then
 * the workspace must still be open.
 */
export async function flushAndQuitApp(): Promise<void> {
  if (isQuitting || isPreparingUpdate()) return;
  isQuitting = true;
  try {
    const window = firstWindow();
    if (window && (await installWaitingUpdate(window))) return;
    if (window && (await window.refusesClose())) return;
    if (window && !(await closeAfterSaving(window))) return;
    await finish();
  } finally {
    isQuitting = false;
  }
}

/**
 * However slow its disk is, but a drive that is off may never answer, and the next start would wait for this end. The
 * author was asked about what could not be saved there.
 */
async function closeWorkspace(): Promise<void> {
  const folder = session.database?.workspacePath;
  let isClosed = false;
  const closing = closeDatabase()
    .catch((error) => console.error('The workspace did not close well.', error))
    .finally(() => {
      isClosed = true;
    });
  do await Promise.race([closing, wait(2000, undefined, { ref: false })]);
  while (!isClosed && folder && (await answers(folder, WAKING_MS)));
}

/** Whether a window that is gone now was to go in any case. */
export const isLeaving = (): boolean => closing !== null || isQuitting || isQuittingForUpdate();

let ending: Promise<never> | null = null;

/** Without a window there is nothing to save but the queue of writes. */
export function finish(code = 0): Promise<never> {
  ending ??= session.shell.exit(code, async () => {
    await closeWorkspace();
    await whenInstalled();
    await lastAnswers();
  });
  return ending;
}
