import { dirname, join } from 'node:path';

/** The path of the window's icon on Linux. On other systems the program file has one. */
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
