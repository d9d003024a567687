import { constants, createReadStream } from 'node:fs';
import { chmod, copyFile, open, stat, writeFile } from 'node:fs/promises';
import { readWhatIsLeft, requireRegularFile } from './regularFile';

const { COPYFILE_EXCL, COPYFILE_FICLONE, COPYFILE_FICLONE_FORCE } = constants;

/**
 * Never over a file that exists, and without taking room where the file system can share it. For whoever compares both
 * files afterwards: the system may skip what a disk refuses to read, and report no failure.
 */
export async function copy(from: string, to: string): Promise<void> {
  await requireRegularFile(from);
  await copyFile(from, to, COPYFILE_EXCL | COPYFILE_FICLONE);
}

/** Copies all that a disk still reads of a database. */
export async function copyDatabase(from: string, to: string): Promise<void> {
  await write(from, to, (await readWhatIsLeft(from)).content);
  await sync(to);
}

/** Makes a file of this content with the rights of another. */
export async function write(
  from: string,
  to: string,
  content: Parameters<typeof writeFile>[1],
): Promise<void> {
  const { mode } = await stat(from);
  await writeFile(to, content, { flag: 'wx', mode });
  await chmod(to, mode).catch(() => {}); // what the system takes from a new file; some disks know no such rights
}

/** Otherwise a power cut could leave an empty file, also under the name that it was given since. */
export async function sync(path: string): Promise<void> {
  const file = await open(path, 'r+').catch(() => null); // one that is write-protected cannot be synced everywhere
  await file?.sync().finally(() => file.close());
}

export async function copyToDisk(from: string, to: string): Promise<void> {
  await requireRegularFile(from);
  const shared = copyFile(from, to, COPYFILE_EXCL | COPYFILE_FICLONE_FORCE);
  await shared.catch(() => write(from, to, createReadStream(from)));
  await sync(to);
}
