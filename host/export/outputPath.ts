import { join } from 'node:path';

/** The file to write: the one that was asked for, with its end, else one named for the book. */
export function resolveOutputPath(
  requestedPath: string | null | undefined,
  exportsFolder: string,
  safeTitle: string,
  extension: string,
): string {
  const path = requestedPath?.trim();
  if (!path) return join(exportsFolder, safeTitle + extension);
  return path.toLowerCase().endsWith(extension) ? path : path + extension;
}
