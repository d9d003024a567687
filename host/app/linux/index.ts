import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { hostLocale } from '../../shell/language';
import { APP_VERSION, appState, firstWindow } from '../appState';
import { refreshDesktopCaches } from './desktopCaches';
import { createManagedAppImage, type ManagedAppImage } from './managedAppImage';
import { LinuxInstallOffer } from './offer';
import { trustedAppImageSource } from './runningImage';

const { shell } = appState;

/** Two folders of the packaged application: its resources, and the one with "package.json" and the built code. */
const resourcesFolder = join(dirname(process.execPath), 'resources');
const applicationFolder = join(import.meta.dirname, '..');

/** The installer of the running AppImage; null if it can't install itself, for example if others could change it. */
async function manager(): Promise<ManagedAppImage | null> {
  const { APPIMAGE, APPDIR, XDG_DATA_HOME, XDG_DATA_DIRS } = process.env;
  const uid = process.getuid?.() ?? 0;
  if (shell.platform !== 'linux' || !shell.packaged || !APPIMAGE || uid === 0) return null;
  const packageName = await readFile(join(applicationFolder, 'package.json'), 'utf8')
    .then((text) => JSON.parse(text).name)
    .catch(() => null);
  const source = await trustedAppImageSource({
    platform: shell.platform,
    arch: process.arch,
    packaged: shell.packaged,
    packageName,
    appImage: APPIMAGE,
    appDir: APPDIR,
    programPath: process.execPath,
    uid,
  });
  if (!source) return null;
  return createManagedAppImage({
    home: homedir(),
    dataHome: XDG_DATA_HOME,
    dataDirs: XDG_DATA_DIRS,
    source,
    version: APP_VERSION,
    uid,
    icon: join(resourcesFolder, 'linux/the-lorewick.png'),
  });
}

const offer = new LinuxInstallOffer({
  version: APP_VERSION,
  manager,
  locale: hostLocale,
  messageBox: (box) => shell.messageBox(box, firstWindow() ?? undefined),
  refreshCaches: (folder) => refreshDesktopCaches(folder, process.env),
});

export const getLinuxInstallStatus = () => offer.getLinuxInstallStatus();
export const offerLinuxInstall = (locale?: unknown) => offer.offerLinuxInstall(locale);
export const whenNotInstalling = () => offer.whenInstalled();

/** Called once for each window, when it has loaded the interface. */
export function offerInstallAtStart(): void {
  if (shell.platform !== 'linux' || !shell.packaged || !process.env.APPIMAGE) return;
  offerLinuxInstall().catch(() => {});
}
