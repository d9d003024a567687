import { resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import packageFile from '../../package.json';
import type { DiscoveryDiagnostics } from '../../shared/records';
import { isResponsive, WAKING_MS } from '../database/registry/unresponsiveFolders';
import type { WorkspaceCandidate } from '../safety/discovery';
import { createShell, type Shell, type ShellWindow } from '../shell';
import type { LorewickDatabase } from '../workspace/lorewickDatabase';
import type { WorkspaceManager } from '../workspace/workspaceManager';

export const APP_VERSION: string = packageFile.version || '0.0.0';

interface AppState {
  shell: Shell;
  /** The one open workspace. */
  database: LorewickDatabase | null;
  workspaceManager: WorkspaceManager | null;
  dataFolder: string;
  /** How the library was found at this start, for troubleshooting. */
  discoveryDiagnostics: DiscoveryDiagnostics | null;
  discoveryCandidates: WorkspaceCandidate[];
}

/** The host's global state. */
export const appState: AppState = {
  shell: createShell(),
  database: null,
  workspaceManager: null,
  dataFolder: '',
  discoveryDiagnostics: null,
  discoveryCandidates: [],
};

/** Returns the open workspace. Call it for each request, because the author may switch to another workspace. */
export function getDatabase(): LorewickDatabase {
  if (!appState.database) throw new Error('The Lorewick database is not ready.');
  return appState.database;
}

/** The folder for the application's data: LOREWICK_USER_DATA_PATH, or the default one if that is unset or empty. */
export const chosenDataFolder = (shell: Shell): string =>
  resolve(process.env.LOREWICK_USER_DATA_PATH || shell.defaultDataFolder());

export const firstWindow = (): ShellWindow | null => appState.shell.windows()[0] ?? null;

const cacheClearers = new Set<() => void>();

/** Registers a cache of the open workspace. `clear` runs when it closes, and after a restore or an Atticus import. */
export const onWorkspaceChange = (clear: () => void): void => void cacheClearers.add(clear);

export function clearWorkspaceCaches(): void {
  for (const clear of cacheClearers) clear();
}

/**
 * Closes the workspace, after the changes in its write queue. Waits for a slow disk, but not for a network drive that is
 * off: it may never respond, and the next workspace or the next start waits for this.
 */
export async function closeDatabase(): Promise<void> {
  clearWorkspaceCaches();
  const { database } = appState;
  appState.database = null;
  if (!database) return;
  let isClosed = false;
  const closing = database
    .closeWhenIdle()
    .catch((error) => console.error('The workspace did not close well.', error))
    .finally(() => {
      isClosed = true;
    });
  do await Promise.race([closing, wait(2000, undefined, { ref: false })]);
  while (!isClosed && (await isResponsive(database.workspacePath, WAKING_MS)));
}
