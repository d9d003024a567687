import { finishProbes } from '../database/registry/unresponsiveFolders';
import type { ShellWindow } from '../shell';
import { appState, closeDatabase, firstWindow } from './appState';
import { whenNotInstalling } from './linux';
import { mayStopTasks } from './runningTasks';
import { saveBeforeClosing, setInputEnabled } from './saving';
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

/** Handles the window's close button. "hold" keeps the window open: the host first saves, and then decides about it. */
export function handleCloseRequest(window: ShellWindow): 'close' | 'hold' {
  if (isQuittingForUpdate()) return 'close';
  const close = isInstallDueOnQuit() || isPreparingUpdate() ? flushAndQuitApp() : closeAfterSaving(window);
  close.catch((error) => console.error(error));
  return 'hold';
}

let closing: Promise<boolean> | null = null;
appState.shell.holdStartsWhile(() => closing !== null);

/** Saves everything and closes the window. Returns false if it stays open. Calls meanwhile return the same promise. */
function closeAfterSaving(window: ShellWindow): Promise<boolean> {
  closing ??= (async () => {
    await setInputEnabled(window, false);
    // Saves only once the author has agreed to stop running tasks. An unsaved form can still keep the window open.
    const mayClose =
      (await mayStopTasks()) && (await saveBeforeClosing(window)) && !(await window.refusesClose());
    if (!mayClose) {
      await setInputEnabled(window, true);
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

/** Quits the application. The workspace is closed after the window, which an unsaved form may keep open. */
export async function flushAndQuitApp(): Promise<void> {
  if (isQuitting || isPreparingUpdate()) return;
  isQuitting = true;
  try {
    const window = firstWindow();
    if (window && (await installWaitingUpdate(window))) return;
    if (window && (await window.refusesClose())) return; // an unsaved form keeps the window open
    if (window && !(await closeAfterSaving(window))) return;
    await finish();
  } finally {
    isQuitting = false;
  }
}

/** True if the window is being closed anyway, so that no new one opens if its browser crashes meanwhile. */
export const isClosingWindow = (): boolean => closing !== null || isQuitting || isQuittingForUpdate();

let ending: Promise<never> | null = null;

/** Closes the workspace, after the changes in its write queue, and the window if it is still open. Ends the process. */
export function finish(code = 0): Promise<never> {
  ending ??= appState.shell.exit(code, async () => {
    await closeDatabase();
    await whenNotInstalling();
    await finishProbes();
  });
  return ending;
}
