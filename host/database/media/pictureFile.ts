import { closeSync, openSync, readSync, realpathSync, statSync } from 'node:fs';
import { normalize } from 'node:path';
import { parseAuthorMediaFilePath } from '../../../shared/text/authorImage';
import { isWrittenInside } from '../registry/workspacePaths';

/**
 * The real place of a file in a workspace, null for any other: dots in the path or a link inside the workspace may
 * lead out of it, and reading a pipe would never end. Whoever opens the file takes the answer, not the path asked for.
 */
export function findInWorkspace(workspacePath: string, filePath: string): string | null {
  try {
    const root = realpathSync(workspacePath);
    // Windows greets another computer with the author's login as soon as it is asked for a file there.
    if (!isWrittenInside(filePath, workspacePath) && !isWrittenInside(filePath, root)) return null;
    const file = realpathSync(filePath);
    return isWrittenInside(file, root) && statSync(file).isFile() ? file : null;
  } catch {
    return null;
  }
}

/** The file behind the source of an image: a plain path, or the address under which the interface shows it. */
export function imageFilePath(source: string): string {
  const path = parseAuthorMediaFilePath(source);
  return path && normalize(path);
}

export interface PictureFile {
  path: string;
  type: string;
}

/**
 * The picture that a text or a cover names. Everything that leaves the machine finds its pictures here: a pasted text
 * or a foreign workspace may name any file of the author's disk.
 */
export function findPicture(workspacePath: string, source: string): PictureFile | null {
  const path = findInWorkspace(workspacePath, imageFilePath(source));
  const type = path && typeOfPicture(path);
  return type ? { path, type } : null;
}

/** Null for a file that is no picture. */
export function typeOfPicture(path: string): string | null {
  const start = Buffer.alloc(12);
  try {
    const file = openSync(path, 'r');
    try {
      readSync(file, start);
    } finally {
      closeSync(file);
    }
    return typeOfBytes(start);
  } catch {
    return null;
  }
}

/** Names do not tell: pictures saved from the web are often called ".jpg" whatever they are. */
export function typeOfBytes(data: Buffer): string | null {
  const starts = (text: string, at = 0) => data.toString('latin1', at, at + text.length) === text;
  if (starts('\x89PNG\r\n\x1a\n')) return 'image/png';
  if (starts('\xff\xd8\xff')) return 'image/jpeg';
  if (starts('GIF8')) return 'image/gif';
  return starts('RIFF') && starts('WEBP', 8) ? 'image/webp' : null;
}
