import { constants } from 'node:fs';
import { lstat, open } from 'node:fs/promises';
import { join } from 'node:path';
import { followLinks, isLexicallyInside } from '../database/registry/workspacePaths';
import { systemCodeOf } from './errors';
import { fail, LIMIT, safePath } from './format';

/** Reads a file of a portable folder. */
export async function safeRead(root: string, path: string, max: number = LIMIT.text): Promise<Buffer> {
  safePath(path);
  const read = (name: string) => readInside(root, name.split('/'), max);
  return read(path).catch((error) => {
    const apart = path.normalize('NFD'); // a folder that was copied by a Mac may have separate accents in its names
    if (systemCodeOf(error) === 'ENOENT' && apart !== path) return read(apart);
    throw error;
  });
}

/**
 * Reads a file that must really be in `root`. Neither it nor a folder in its path may be a symbolic link, which could
 * lead to any file on the author's disk, and it may not have a second hard link.
 */
export async function readInside(root: string, steps: readonly string[], max: number): Promise<Buffer> {
  const path = await realPathInside(root, steps);
  // `O_NONBLOCK`, because opening a pipe would otherwise never end.
  const { O_RDONLY, O_NOFOLLOW = 0, O_NONBLOCK = 0 } = constants;
  const file = await open(path, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
  try {
    const stat = await file.stat();
    if (!stat.isFile() || stat.nlink !== 1 || stat.size > max) fail();
    const content = await file.readFile();
    if (content.length !== stat.size) fail();
    if ((await followLinks(path)) !== path) fail(); // the file was moved while it was read
    return content;
  } finally {
    await file.close();
  }
}

async function realPathInside(root: string, steps: readonly string[]): Promise<string> {
  const path = join(root, ...steps);
  const real = await followLinks(path);
  if (real === path) return real; // the usual case: nothing in the path is a symbolic link
  // `real` may also differ harmlessly: a folder above `root` is a link, or the system spells names differently.
  for (let i = 0; i <= steps.length; i++)
    if ((await lstat(join(root, ...steps.slice(0, i)))).isSymbolicLink()) fail();
  return isLexicallyInside(real, await followLinks(root)) ? real : fail();
}
