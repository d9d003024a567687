import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';

/** For whatever comes from outside: a pipe in the place of a file would be waited for until the program is ended. */
export async function requireRegularFile(path: string): Promise<void> {
  if (!(await stat(path)).isFile()) throw new Error(`"${basename(path)}" is not a file.`);
}

export async function readRegularFile(path: string): Promise<Buffer> {
  await requireRegularFile(path);
  return readFile(path);
}
