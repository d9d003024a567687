import { resolve } from 'node:path';
import packageFile from '../../package.json';
import type { DiscoveryDiagnostics } from '../../shared/records';
import type { WorkspaceCandidate } from '../safety/discovery';
import { createShell, type Shell, type ShellWindow } from '../shell';
import type { LorewickDatabase } from '../workspace/lorewickDatabase';
import type { WorkspaceManager } from '../workspace/workspaceManager';

export const APP_VERSION: string = packageFile.version || '0.0.0';

interface Session {
  shell: Shell;
  /** The one open workspace. */
  database: LorewickDatabase | null;
  workspaceManager: WorkspaceManager | null;
  dataFolder: string;
  /** How the library was found at this start; answered to whoever looks into it. */
  discoveryDiagnostics: DiscoveryDiagnostics | null;
  discoveryCandidates: WorkspaceCandidate[];
}

/** What the host knows for as long as it runs. */
export const session: Session = {
  shell: createShell(),
  database: null,
  workspaceManager: null,
  dataFolder: '',
  discoveryDiagnostics: null,
  discoveryCandidates: [],
};

/** Ask for it with each request: the author may have switched to another workspace. */
export function getDatabase(): LorewickDatabase {
  if (!session.database) throw new Error('The Lorewick database is not ready.');
  return session.database;
}

/** An empty variable counts as unset. */
export const chosenDataFolder = (shell: Shell): string =>
  resolve(process.env.LOREWICK_USER_DATA_PATH || shell.defaultDataFolder());

export const firstWindow = (): ShellWindow | null => session.shell.windows()[0] ?? null;

const forgetters = new Set<() => void>();

/** For caches that hold something of the open workspace: `forget` runs whenever it may change. */
export const onWorkspaceChange = (forget: () => void): void => void forgetters.add(forget);

export function forgetWorkspace(): void {
  for (const forget of forgetters) forget();
}

/** Closes the open workspace once everything asked of it is in its file. */
export async function closeDatabase(): Promise<void> {
  forgetWorkspace();
  const { database } = session;
  session.database = null;
  await database?.closeWhenIdle();
}
