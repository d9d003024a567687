import { resolve } from 'node:path';
import packageFile from '../../package.json';
import type { DiscoveryDiagnostics } from '../../shared/records';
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

/** An empty LOREWICK_USER_DATA_PATH counts as unset. */
export const chosenDataFolder = (shell: Shell): string =>
  resolve(process.env.LOREWICK_USER_DATA_PATH || shell.defaultDataFolder());

export const firstWindow = (): ShellWindow | null => appState.shell.windows()[0] ?? null;

const cacheClearers = new Set<() => void>();

/** Registers a cache of the open workspace's data: `clear` runs whenever the workspace may have changed. */
export const onWorkspaceChange = (clear: () => void): void => void cacheClearers.add(clear);

export function clearWorkspaceCaches(): void {
  for (const clear of cacheClearers) clear();
}

/** Waits until everything is written to the workspace's file, and closes it. */
export async function closeDatabase(): Promise<void> {
  clearWorkspaceCaches();
  const { database } = appState;
  appState.database = null;
  await database?.closeWhenIdle();
}
