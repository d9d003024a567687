import { closeSync, openSync, readSync, realpathSync, statSync } from 'node:fs';
import { normalize } from 'node:path';
import { parseAuthorMediaFilePath } from '../../../shared/text/authorImage';
import { isLexicallyInside } from '../registry/workspacePaths';

/**
 * Returns the real path of a regular file in the workspace, and null for any other: ".." or a symbolic link may lead
 * out of the workspace, and reading a pipe would never end. Open only the returned path, not `filePath`.
 */
export function findInWorkspace(workspacePath: string, filePath: string): string | null {
  try {
    const root = realpathSync(workspacePath);
    // First compares the paths as texts: to find a file on another computer, Windows sends the author's login there.
    if (!isLexicallyInside(filePath, workspacePath) && !isLexicallyInside(filePath, root)) return null;
    const file = realpathSync(filePath);
    return isLexicallyInside(file, root) && statSync(file).isFile() ? file : null;
  } catch {
    return null;
  }
}

/** The file path for an image's `src`, which is a path or a URL of `toAuthorMediaUrl`. */
export function imageFilePath(source: string): string {
  const path = parseAuthorMediaFilePath(source);
  return path && normalize(path);
}

export interface PictureFile {
  path: string;
  type: string;
}

/**
 * Returns the image file that a text or a cover refers to. Everything that leaves the computer must get its images
 * through this function: a pasted text or a foreign workspace may refer to any file on the author's disk.
 */
export function findPicture(workspacePath: string, source: string): PictureFile | null {
  const path = findInWorkspace(workspacePath, imageFilePath(source));
  const type = path && typeOfPicture(path);
  return type ? { path, type } : null;
}

/** The MIME type of a PNG, JPEG, GIF or WebP file, or null for any other file. */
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

/** Detects the MIME type by the first bytes. Extensions are unreliable: images from the web often have a wrong one. */
export function typeOfBytes(data: Buffer): string | null {
  const starts = (text: string, at = 0) => data.toString('latin1', at, at + text.length) === text;
  if (starts('\x89PNG\r\n\x1a\n')) return 'image/png';
  if (starts('\xff\xd8\xff')) return 'image/jpeg';
  if (starts('GIF8')) return 'image/gif';
  return starts('RIFF') && starts('WEBP', 8) ? 'image/webp' : null;
}
