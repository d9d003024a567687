import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { APP_NAME } from '../../shared/identity';
import { answerRequest } from './channels';
import { openExternalLink } from './externalLinks';
import { createFindInViewController, findControllers } from './find';
import { linuxWindowIconPath, offerInstallAtStart } from './linux';
import { readMedia } from './mediaFiles';
import { holdForSaving } from './quit';
import { APP_VERSION, session } from './session';
import { windowSize } from './windowSize';

/** Beside the host's own folder in a build. */
const builtFolder = (name: string) => join(import.meta.dirname, '..', name);

/** Opens the main window; answers when it stands, before the interface is loaded. */
export async function createWindow(): Promise<void> {
  const { shell } = session;
  const window = await shell.openWindow({
    ...windowSize,
    title: `${APP_NAME} ${APP_VERSION}`,
    icon: linuxWindowIconPath(shell.platform, shell.packaged),
    interfaceFolder: builtFolder('interface'),
    bridgeScript: await readFile(join(builtFolder('bridge'), 'bridge.js'), 'utf8'),
    media: readMedia,
  });
  window.onRequest((channel, args) => answerRequest(channel, args, { window }));
  window.onCloseRequest(() => holdForSaving(window));
  window.onOpenWindow((address) => {
    openExternalLink(address, shell.openExternal).catch(() => {});
  });
  const controller = createFindInViewController(window, (result) =>
    window.send('lorewick:find:result', result),
  );
  findControllers.set(window.id, controller);
  window.onClosed(() => findControllers.delete(window.id));
  window.onFirstLoad(() => {
    console.log('ready');
    offerInstallAtStart();
  });
}
