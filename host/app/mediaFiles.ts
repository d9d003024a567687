import { readFile, realpath } from 'node:fs/promises';
import { extname, isAbsolute, relative, sep } from 'node:path';
import type { Media } from '../shell';
import { session } from './session';

const prefix = 'lorewick-media://asset/';

const imageTypes: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
  '.bmp': 'image/bmp',
  '.avif': 'image/avif',
};

/** Compares the places that the files really have: a link inside the workspace may lead out of it. */
export async function isInsideWorkspace(filePath: string): Promise<boolean> {
  if (!session.database) return false;
  try {
    const path = relative(await realpath(session.database.workspacePath), await realpath(filePath));
    return path !== '' && !isAbsolute(path) && path.split(sep)[0] !== '..';
  } catch {
    return false;
  }
}

/** Answers the addresses under which the interface shows images of the open workspace. */
export async function readMedia(address: string): Promise<Media | null> {
  if (!address.startsWith(prefix)) return null;
  try {
    const path = decodeURIComponent(address.slice(prefix.length));
    if (!(await isInsideWorkspace(path))) return null;
    const type = imageTypes[extname(path).toLowerCase()] ?? 'application/octet-stream';
    return { body: await readFile(path), type };
  } catch {
    return null; // a malformed address, or a file that is gone
  }
}
