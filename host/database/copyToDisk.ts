import { constants } from 'node:fs';
import { copyFile, open } from 'node:fs/promises';
import { requireRegularFile } from './regularFile';

/** Never over a file that exists, and without taking room where the file system can share it. */
export async function copy(from: string, to: string): Promise<void> {
  await requireRegularFile(from);
  await copyFile(from, to, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
}

/** Otherwise a power cut could leave an empty file, also under the name that it was given since. */
export async function sync(path: string): Promise<void> {
  const file = await open(path, 'r+').catch(() => null); // one that is write-protected cannot be synced everywhere
  await file?.sync().finally(() => file.close());
}

export async function copyToDisk(from: string, to: string): Promise<void> {
  await copy(from, to);
  await sync(to);
}
