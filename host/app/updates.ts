import { join } from 'node:path';
import { UPDATE_KEY } from '../../shared/identity';
import { INSTALLER_FOLDER } from '../safety/update/installerAddress';
import { InstallerClient } from '../safety/update/installerClient';
import { prepareAndInstallUpdate } from '../safety/update/prepare';
import { Updater } from '../safety/update/updater';
import { APP_VERSION, appState, firstWindow } from './appState';
import { openExternalLink } from './externalLinks';
import { whenTasksAreDone } from './runningTasks';
import { saveTypedText, setInputEnabled } from './saving';
import { setUpdateInstaller } from './updateInstall';

const { shell } = appState;
const { platform, packaged } = shell;

/** Saves everything and runs the installer. Input is off meanwhile, because new text would be lost with the window. */
export async function install(path: string): Promise<void> {
  const window = firstWindow();
  if (!window) throw new Error('The window is gone.');
  await setInputEnabled(window, false);
  try {
    if (!(await saveTypedText(window)) || (await window.refusesClose()))
      throw new Error('Writing is still waiting to be saved.');
    await whenTasksAreDone();
    await shell.runInstaller(path);
  } catch (error) {
    await setInputEnabled(window, true);
    throw error;
  }
  const { finish } = await import('./quit');
  finish().catch((error) => console.error(error));
}

export const updater = new Updater({
  platform,
  arch: process.arch,
  packaged,
  version: APP_VERSION,
  client: UPDATE_KEY
    ? new InstallerClient({
        folder: INSTALLER_FOLDER,
        key: UPDATE_KEY,
        currentVersion: APP_VERSION,
        downloads: () => join(appState.dataFolder, 'updates'),
        install,
      })
    : null,
  versionFeed: shell.versionFeed,
  openExternal: (address) => openExternalLink(address, shell.openExternal),
  mainWindow: firstWindow,
});

setUpdateInstaller({
  shouldInstallUpdateOnQuit: () => updater.shouldInstallUpdateOnQuit(),
  prepareAndInstallUpdate: ({ currentVersion, ...input }) =>
    prepareAndInstallUpdate({
      ...input,
      updater,
      app: { platform, packaged, version: currentVersion, programPath: process.execPath },
    }),
});

export function startUpdates(): void {
  updater.initAutoUpdater();
  updater.scheduleBackgroundUpdateChecks();
}
