import { readFile } from 'node:fs/promises';
import { extname } from 'node:path';
import { DOTS_OF_SCREEN, readFitted } from '../database/media/images';
import { findInWorkspace, typeOfBytes, typeOfPicture } from '../database/media/pictureFile';
import type { Media } from '../shell';
import { session } from './session';

const prefix = 'lorewick-media://asset/';

const imageTypes: ReadonlyMap<string, string> = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.webp', 'image/webp'],
  ['.svg', 'image/svg+xml'],
  ['.bmp', 'image/bmp'],
  ['.avif', 'image/avif'],
]);

const typeOf = (path: string): string | undefined => imageTypes.get(extname(path).toLowerCase());

/** The real place of a file in the open workspace, null for any other. */
export const findOwnFile = (filePath: unknown): string | null =>
  session.database && typeof filePath === 'string'
    ? findInWorkspace(session.database.workspacePath, filePath)
    : null;

/** Answers the addresses under which the interface shows images of the open workspace. */
export async function readMedia(address: string): Promise<Media | null> {
  if (!address.startsWith(prefix)) return null;
  try {
    const file = findOwnFile(decodeURIComponent(address.slice(prefix.length)));
    const type = file && typeOf(file);
    // The folder also holds the database, backups and exported pages.
    if (!type) return null;
    const body = await readFitted(file, DOTS_OF_SCREEN);
    return { body, type: typeOfBytes(body) ?? type };
  } catch {
    return null; // a malformed address, or a file that is gone
  }
}

/** An image of the open workspace as a data address, with which it also goes into the clipboard. */
export async function readImageDataUrl(filePath: unknown): Promise<string | null> {
  const file = findOwnFile(filePath);
  const type = file && typeOfPicture(file);
  if (!type) return null;
  return readFile(file, 'base64').then(
    (bytes) => `data:${type};base64,${bytes}`,
    () => null,
  );
}
