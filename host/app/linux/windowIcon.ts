import { dirname, join } from 'node:path';

/** The window's picture on Linux; elsewhere the program itself has one. */
export const linuxWindowIconPath = (
  platform: string,
  packaged: boolean,
  resources = join(dirname(process.execPath), 'resources'),
  hostScriptFolder = import.meta.dirname,
): string | undefined => {
  if (platform !== 'linux') return undefined;
  return packaged
    ? join(resources, 'linux/the-lorewick.png')
    : join(hostScriptFolder, '../../host/app/linux/the-lorewick-linux-icon.png');
};
