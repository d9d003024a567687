import { join } from 'node:path';
import { UPDATE_KEY } from '../../shared/identity';
import { INSTALLER_FOLDER } from '../safety/update/installerAddress';
import { InstallerClient } from '../safety/update/installerClient';
import { prepareAndInstallUpdate } from '../safety/update/prepare';
import { Updater } from '../safety/update/updater';
import { openExternalLink } from './externalLinks';
import { saveTypedText, takeInput } from './saving';
import { APP_VERSION, firstWindow, session } from './session';
import { whenWorkIsDone } from './unfinishedWork';
import { setUpdateInstaller } from './updateInstall';

const { shell } = session;
const { platform, packaged } = shell;

/** The window stays for some seconds after the last backup: what is typed then must not go with it. */
export async function install(path: string): Promise<void> {
  const window = firstWindow();
  if (!window) throw new Error('The window is gone.');
  await takeInput(window, false);
  try {
    if (!(await saveTypedText(window))) throw new Error('Writing is still waiting to be saved.');
    await whenWorkIsDone();
    await shell.runInstaller(path);
  } catch (error) {
    await takeInput(window, true);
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
        downloads: () => join(session.dataFolder, 'updates'),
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
