import { realpathSync } from 'node:fs';
import { isAbsolute, relative, resolve, sep } from 'node:path';
import { DEVICE_NAME } from '../../../shared/publication/exportFileName';
import { isHere } from './silentFolders';

/** The one form of a path by which folders are compared: links resolved, and the letter case that the disk has. */
export function normalizeWorkspacePath(path: string): string {
  const absolute = resolve(path);
  if (!isHere(absolute)) return absolute;
  for (const canonical of [realpathSync.native, realpathSync]) {
    try {
      return canonical(absolute);
    } catch {} // some network drives refuse the system's own call
  }
  return absolute;
}

export const pathsMatch = (left: string, right: string): boolean =>
  normalizeWorkspacePath(left) === normalizeWorkspacePath(right);

export function uniquePaths(paths: (string | null | undefined)[]): string[] {
  return [...new Set(paths.filter((path): path is string => !!path).map(normalizeWorkspacePath))];
}

/** Whether `path` is `folder` or lies somewhere below it. */
export const isInside = (path: string, folder: string): boolean =>
  isWrittenInside(normalizeWorkspacePath(path), normalizeWorkspacePath(folder));

/** As `isInside`, for two paths as they are written: the disk is not asked. */
export function isWrittenInside(path: string, folder: string): boolean {
  const way = relative(folder, path);
  return !isAbsolute(way) && way.split(sep)[0] !== '..';
}

export function slugifyWorkspaceName(name: string): string {
  const slug = name
    .trim()
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 48);
  return DEVICE_NAME.test(slug) ? `${slug}-workspace` : slug || 'workspace';
}
