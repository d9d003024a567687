import { constants } from 'node:fs';
import { lstat, open, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { isWrittenInside } from '../database/registry/workspacePaths';
import { fail, LIMIT, safePath } from './format';

/** Reads a file of a portable folder. */
export async function safeRead(root: string, path: string, max: number = LIMIT.text): Promise<Buffer> {
  safePath(path);
  return readInside(root, path.split('/'), max);
}

/**
 * Reads a file that must really lie in `root`: neither it nor a folder on the way may be a link, which could lead to
 * anything on the author's disk, and it may have no second name through which it changes unseen.
 */
export async function readInside(root: string, steps: readonly string[], max: number): Promise<Buffer> {
  const place = await realPlace(root, steps);
  // Opening a pipe would wait for ever.
  const { O_RDONLY, O_NOFOLLOW = 0, O_NONBLOCK = 0 } = constants;
  const file = await open(place, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
  try {
    const stat = await file.stat();
    if (!stat.isFile() || stat.nlink !== 1 || stat.size > max) fail();
    const content = await file.readFile();
    if (content.length !== stat.size) fail();
    if ((await realpath(place)) !== place) fail(); // moved meanwhile
    return content;
  } finally {
    await file.close();
  }
}

async function realPlace(root: string, steps: readonly string[]): Promise<string> {
  const path = join(root, ...steps);
  const real = await realpath(path);
  if (real === path) return real; // the usual case, in which no step can be a link
  // The folder may lie below a link, and some systems answer names in another spelling.
  for (let i = 0; i <= steps.length; i++)
    if ((await lstat(join(root, ...steps.slice(0, i)))).isSymbolicLink()) fail();
  return isWrittenInside(real, await realpath(root)) ? real : fail();
}
