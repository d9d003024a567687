import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { APP_NAME } from '../../shared/identity';
import type { ShellWindow } from '../shell';
import { APP_VERSION, appState } from './appState';
import { linuxWindowIconPath } from './linux/windowIcon';

/** Returns the path of the build's folder "interface" or "bridge", which are beside the host's. */
const builtFolder = (name: string) => join(import.meta.dirname, '..', name);

/**
 * Opens the main window. The interface loads in it, but its requests wait until `serveWindow` handles them. This module
 * imports little, so that the page loads while the host loads the rest of its code and opens the library.
 */
export async function openMainWindow(): Promise<ShellWindow> {
  const { shell } = appState;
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
