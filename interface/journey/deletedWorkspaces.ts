import { STORAGE_PREFIX } from './entry';

const withSlashes = (path: string) => path.replaceAll('\\', '/');

/** Removes the journey of a deleted workspace. Its path may be stored with slashes or with backslashes. */
export function removeDeletedWorkspaceProgression(workspacePath: string): void {
  const database = `${withSlashes(workspacePath).replace(/\/+$/, '')}/lorewick.db`;
  for (const key of Object.keys(localStorage))
    if (withSlashes(key) === `${STORAGE_PREFIX}:${database}`) localStorage.removeItem(key);
}
