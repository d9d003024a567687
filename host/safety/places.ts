import { lstatSync } from 'node:fs';
import { join, resolve } from 'node:path';

/** In a workspace folder. */
export const DB_NAME = 'lorewick.db';
export const BACKUP_EXT = '.lorewick-backup';

/** In the application data folder: the one library of older versions. */
export const LEGACY_WORKSPACE_DIR = 'the-lorewick-workspace';
export const MANAGED_WORKSPACES_DIR = 'workspaces';
export const DIAGNOSTICS_FILE = 'workspace-discovery-diagnostics.json';

export const databaseFilePath = (workspacePath: string): string => join(workspacePath, DB_NAME);

export const defaultWorkspacePath = (userDataPath: string): string =>
  resolve(userDataPath, MANAGED_WORKSPACES_DIR, 'default');

/** An empty text is no path and stays empty: made absolute, it would name the working folder. */
export const normalizePath = (workspacePath: string): string => workspacePath && resolve(workspacePath);

/** Whether anything lies at a path, a link to an unplugged drive included. */
export function isOccupied(path: string): boolean {
  try {
    return lstatSync(path) !== undefined;
  } catch {
    return false;
  }
}
