import { join } from 'node:path';

/** The path of the exported file: the requested one, completed with the extension, else one named after the book. */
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
