import { randomUUID } from 'node:crypto';
import { mkdir, readFile } from 'node:fs/promises';
import { join, parse, posix } from 'node:path';
import { imageType } from '../../../shared/library/imageFiles';
import { writeFileAtomically } from '../atomicFile';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { registerMediaAsset } from './assets';

const normalized = (path: string): string => posix.normalize(path.replaceAll('\\', '/')).replace(/\/$/, '');

export const isPathInsideWorkspace = (ws: WorkspaceDatabase, path: string): boolean =>
  `${normalized(path)}/`.startsWith(`${normalized(ws.workspacePath)}/`);

/**
 * Puts the image of a book's front cover into the workspace and lists it among the media. Answers the path to store:
 * the given one for what lies in the workspace already, and for what is no image.
 */
export async function ensureManuscriptCoverStored(
  ws: WorkspaceDatabase,
  book: { id: string; projectId: string; title: string },
  sourcePath: string,
): Promise<string> {
  const { name, ext } = parse(sourcePath);
  if (!imageType(sourcePath)) return sourcePath;
  if (isPathInsideWorkspace(ws, sourcePath)) {
    registerMediaAsset(ws, { projectId: book.projectId, title: name, filePath: sourcePath });
    return sourcePath;
  }
  const covers = join(ws.workspacePath, 'covers');
  await mkdir(covers, { recursive: true });
  // A workspace from somebody else may hold ids that lead out of the folder.
  const safeName = /^[a-z\d-]+$/i.test(book.id) ? book.id : randomUUID();
  const stored = join(covers, `${safeName}${ext.toLowerCase()}`);
  ws.addFile(stored);
  // A copy that fails half-way must leave the book its earlier cover.
  await writeFileAtomically(stored, await readFile(sourcePath));
  registerMediaAsset(ws, { projectId: book.projectId, title: `Cover · ${book.title}`, filePath: stored });
  return stored;
}
