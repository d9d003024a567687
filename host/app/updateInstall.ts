import type { ActionResult } from '../../shared/records';
import type { ShellWindow } from '../shell';
import type { LorewickDatabase } from '../workspace/lorewickDatabase';
import { APP_VERSION, appState } from './appState';

/** Installs a downloaded update. `updates.ts` provides it, which is loaded later than this module. */
interface UpdateInstaller {
  shouldInstallUpdateOnQuit(): boolean;
  prepareAndInstallUpdate(input: {
    window: ShellWindow | null;
    activeDatabase: LorewickDatabase | null;
    userDataPath: string;
    currentVersion: string;
    /** Called after the backups, when the installation begins. From then on the window closes without a question. */
    onReadyToInstall(): void;
  }): Promise<ActionResult>;
}

let installer: UpdateInstaller | null = null;
let preparation: Promise<ActionResult> | null = null;
let isReadyToInstall = false;
let wasTriedOnQuit = false;

export const setUpdateInstaller = (installs: UpdateInstaller): void => {
  installer = installs;
};

export const isPreparingUpdate = (): boolean => preparation !== null;
export const isQuittingForUpdate = (): boolean => isReadyToInstall;

/** Prepares and installs the update. Further calls in the meantime return the same promise. */
export function requestUpdateInstall(window: ShellWindow | null): Promise<ActionResult> {
  preparation ??= prepare(window).finally(() => {
    preparation = null;
  });
  return preparation;
}

async function prepare(window: ShellWindow | null): Promise<ActionResult> {
  const { workspaceManager, database, dataFolder } = appState;
  if (!workspaceManager) return { ok: false, error: 'Workspace manager is not ready.' };
  if (!installer) return { ok: false, error: 'No update is ready to install.' };
  const answer = await installer.prepareAndInstallUpdate({
    window,
    activeDatabase: database,
    userDataPath: dataFolder,
    currentVersion: APP_VERSION,
    onReadyToInstall: () => {
      isReadyToInstall = true;
    },
  });
  if (!answer.ok) isReadyToInstall = false;
  return answer;
}

/** Whether the next quit installs an update. If that has failed once, the application quits without the update. */
export const isInstallDueOnQuit = (): boolean =>
  installer?.shouldInstallUpdateOnQuit() === true &&
  appState.workspaceManager !== null &&
  !isReadyToInstall &&
  !wasTriedOnQuit;

/**
 * Installs an update that was waiting for the application to quit. Returns true if there was one: the caller then
 * doesn't quit, because the installer does it, or the author reads why it failed.
 */
export async function installWaitingUpdate(window: ShellWindow): Promise<boolean> {
  if (!isInstallDueOnQuit()) return false;
  wasTriedOnQuit = true;
  const answer = await requestUpdateInstall(window);
  if (!answer.ok) window.send('lorewick:app:update-install-failed', answer.error ?? '');
  return true;
}
