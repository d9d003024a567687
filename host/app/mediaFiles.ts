import { readFile } from 'node:fs/promises';
import { extname } from 'node:path';
import { readFitted, SCREEN_PIXELS } from '../database/media/images';
import { findInWorkspace, typeOfBytes, typeOfPicture } from '../database/media/pictureFile';
import { isResponsive, WAKING_MS } from '../database/registry/unresponsiveFolders';
import type { Media } from '../shell';
import { appState } from './appState';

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

/** The real path of a file in the open workspace; null for any other file, and while the workspace's drive is off. */
export async function findOwnFile(filePath: unknown): Promise<string | null> {
  const folder = appState.database?.workspacePath;
  return folder && typeof filePath === 'string' && (await isResponsive(folder, WAKING_MS))
    ? findInWorkspace(folder, filePath)
    : null;
}

/** Returns the image at a "lorewick-media" address; null if it isn't in the open workspace. */
export async function readMedia(address: string): Promise<Media | null> {
  if (!address.startsWith(prefix)) return null;
  try {
    const file = await findOwnFile(decodeURIComponent(address.slice(prefix.length)));
    const type = file && typeOf(file);
    // Only images: the workspace's folder also contains the database, backups and exported books.
    if (!type) return null;
    const body = await readFitted(file, SCREEN_PIXELS);
    return { body, type: typeOfBytes(body) ?? type };
  } catch {
    return null; // a malformed address, or a file that is gone
  }
}

/** Returns an image of the open workspace as a data URL. */
export async function readImageDataUrl(filePath: unknown): Promise<string | null> {
  const file = await findOwnFile(filePath);
  const type = file && typeOfPicture(file);
  if (!type) return null;
  return readFile(file, 'base64').then(
    (bytes) => `data:${type};base64,${bytes}`,
    () => null,
  );
}
