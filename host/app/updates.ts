import { prepareAndInstallUpdate } from '../safety/update/prepare';
import { Updater } from '../safety/update/updater';
import { openExternalLink } from './externalLinks';
import { APP_VERSION, firstWindow, session } from './session';
import { setUpdateInstaller } from './updateInstall';

const { shell } = session;
const { platform, packaged } = shell;

export const updater = new Updater({
  platform,
  arch: process.arch,
  packaged,
  version: APP_VERSION,
  client: null, // none is written yet: Windows is updated through the browser, too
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
