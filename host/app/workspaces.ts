import type { WorkspaceSnapshot } from '../../shared/records';
import { LorewickDatabase } from '../database/lorewickDatabase';
import { evaluateWorkspaceDataSignals } from '../safety/signals';
import { clearStartupFailure, isLibrarySafetyBlocked, markLibrarySafetyPassed } from '../safety/state';
import type { ShellWindow } from '../shell';
import { withAppLevelState } from './overlay';
import { flushRendererPendingSave } from './saving';
import { closeDatabase, getDatabase, session } from './session';

async function replaceDatabase(workspacePath: string): Promise<void> {
  await closeDatabase();
  // Open at once: a request that comes meanwhile learns that the workspace is not ready, and none reaches the old one.
  session.database = new LorewickDatabase(workspacePath);
  await session.database.initialize();
}

/** Opens a workspace; where no database lies yet, one is made only with `allowCreate`. */
export async function openWorkspaceSafely(workspacePath: string, allowCreate: boolean): Promise<void> {
  if (!allowCreate && (await evaluateWorkspaceDataSignals(workspacePath)).state === 'missing')
    throw new Error(
      `Refusing to create a new empty database at ${workspacePath} while discovery has not conclusively ruled out other libraries.`,
    );
  await replaceDatabase(workspacePath);
}

interface SwitchOptions {
  allowCreate?: boolean;
  /** The window whose unsaved text belongs to the workspace that is left. */
  window?: ShellWindow | null;
}

let switching: Promise<unknown> = Promise.resolve();

/** Replaces the open workspace; when that fails, the author is where they were. */
export function switchToWorkspace(
  workspacePath: string,
  options: SwitchOptions = {},
): Promise<WorkspaceSnapshot> {
  const result = switching.then(() => switchNow(workspacePath, options));
  switching = result.catch(() => {});
  return result;
}

async function switchNow(workspacePath: string, options: SwitchOptions): Promise<WorkspaceSnapshot> {
  if (!options.allowCreate) {
    const { state } = await evaluateWorkspaceDataSignals(workspacePath);
    if (state === 'missing' || state === 'invalid')
      throw new Error(
        'This workspace is unavailable. Reconnect it or use Recovery; an empty replacement has not been created.',
      );
  }
  if (options.window) await flushRendererPendingSave(options.window);
  const previousPath = session.database?.workspacePath ?? null;
  try {
    await replaceDatabase(workspacePath);
    await session.workspaceManager?.setActiveWorkspacePath(workspacePath);
    const snapshot = withAppLevelState(await getDatabase().getWorkspaceSnapshot());
    if (isLibrarySafetyBlocked()) {
      clearStartupFailure();
      markLibrarySafetyPassed();
    }
    return snapshot;
  } catch (error) {
    if (previousPath !== null) await returnTo(previousPath);
    throw error;
  }
}

async function returnTo(workspacePath: string): Promise<void> {
  await openWorkspaceSafely(workspacePath, false);
  await session.workspaceManager?.setActiveWorkspacePath(workspacePath);
}
