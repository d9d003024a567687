import { STORAGE_PREFIX } from './entry';

const withSlashes = (path: string) => path.replaceAll('\\', '/');

/** Forgets the journey of a workspace whose folder is gone. The same folder may have been written in two ways. */
export function removeDeletedWorkspaceProgression(workspacePath: string): void {
  const database = `${withSlashes(workspacePath).replace(/\/+$/, '')}/lorewick.db`;
  for (const key of Object.keys(localStorage))
    if (withSlashes(key) === `${STORAGE_PREFIX}:${database}`) localStorage.removeItem(key);
}
