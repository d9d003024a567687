import type { ActionAnswer } from '../../shared/records';
import type { ShellWindow } from '../shell';
import type { LorewickDatabase } from '../workspace/lorewickDatabase';
import { APP_VERSION, session } from './session';

/** What installs a downloaded update. It comes with the channels, long after the process began. */
interface UpdateInstaller {
  shouldInstallUpdateOnQuit(): boolean;
  prepareAndInstallUpdate(input: {
    window: ShellWindow | null;
    activeDatabase: LorewickDatabase | null;
    userDataPath: string;
    currentVersion: string;
    /** Called just before the installer takes over: from then on windows close without a question. */
    onReadyToInstall(): void;
  }): Promise<ActionAnswer>;
}

let installer: UpdateInstaller | null = null;
let preparation: Promise<ActionAnswer> | null = null;
let isReadyToInstall = false;
let wasTriedOnQuit = false;

export const setUpdateInstaller = (installs: UpdateInstaller): void => {
  installer = installs;
};

export const isPreparingUpdate = (): boolean => preparation !== null;
export const isQuittingForUpdate = (): boolean => isReadyToInstall;

/** One preparation at a time: whoever asks meanwhile gets its answer too. */
export function requestUpdateInstall(window: ShellWindow | null): Promise<ActionAnswer> {
  preparation ??= prepare(window).finally(() => {
    preparation = null;
  });
  return preparation;
}

async function prepare(window: ShellWindow | null): Promise<ActionAnswer> {
  const { workspaceManager, database, dataFolder } = session;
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

/** Whether the next quit installs. A quit after one that could not ends as if there were no update. */
export const isInstallDueOnQuit = (): boolean =>
  installer?.shouldInstallUpdateOnQuit() === true &&
  session.workspaceManager !== null &&
  !isReadyToInstall &&
  !wasTriedOnQuit;

/** During a quit: true when an update was to be installed, and the quit is no longer ours. */
export async function installWaitingUpdate(window: ShellWindow): Promise<boolean> {
  if (!isInstallDueOnQuit()) return false;
  wasTriedOnQuit = true;
  const answer = await requestUpdateInstall(window);
  if (!answer.ok) window.send('lorewick:app:update-install-failed', answer.error ?? '');
  return true;
}
