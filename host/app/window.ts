import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { APP_NAME } from '../../shared/identity';
import type { ShellWindow } from '../shell';
import { linuxWindowIconPath } from './linux/windowIcon';
import { APP_VERSION, session } from './session';

/** Beside the host's own folder in a build. */
const builtFolder = (name: string) => join(import.meta.dirname, '..', name);

/**
 * Opens the main window and lets it load the interface, whose requests wait until `serveWindow` takes them. It needs
 * next to nothing of the host, so that the page loads while the host itself does and while the library opens.
 */
export async function openMainWindow(): Promise<ShellWindow> {
  const { shell } = session;
  return shell.openWindow({
    width: 1440,
    height: 940,
    minWidth: 1120,
    minHeight: 720,
    title: `${APP_NAME} ${APP_VERSION}`,
    icon: linuxWindowIconPath(shell.platform, shell.packaged),
    interfaceFolder: builtFolder('interface'),
    bridgeScript: readFileSync(join(builtFolder('bridge'), 'bridge.js'), 'utf8'),
    media: async (address) => (await import('./mediaFiles')).readMedia(address),
  });
}
