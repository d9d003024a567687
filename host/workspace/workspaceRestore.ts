import type { NativeAuthorState, WorkspaceSnapshot } from '../../shared/records';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { besideHost } from '../safety/besideHost';
import { commitStagedRestore, createPreRestoreSnapshot, recoverInterruptedRestore } from '../safety/restore';
import { assertWorkspaceBackup } from '../safety/verification';
import { getWorkspaceSnapshot } from './snapshot';

export type RestoredWorkspace = WorkspaceSnapshot & { preRestoreSnapshotPath: string };

/**
 * Replaces everything in the workspace by one of its backups; when that fails, it is as before. It also serves a
 * workspace that cannot be opened. `authorState` goes into the copy of what is replaced.
 */
export async function restoreWorkspace(
  ws: WorkspaceDatabase,
  backupPath: string,
  authorState?: NativeAuthorState | null,
): Promise<RestoredWorkspace> {
  const isOpen = ws.persistedImage !== null;
  if (!isOpen) await recoverInterruptedRestore(ws.workspacePath);
  await assertWorkspaceBackup(backupPath, ws.workspacePath);
  if (isOpen) await ws.persist();
  const preRestoreSnapshotPath = await createPreRestoreSnapshot(ws.workspacePath, authorState);
  try {
    const staged = await besideHost('prepareRestore', backupPath, ws.workspacePath, preRestoreSnapshotPath);
    const snapshot = await commitStagedRestore(staged, async () => {
      await ws.openFromFile();
      return getWorkspaceSnapshot(ws);
    });
    return { ...snapshot, preRestoreSnapshotPath };
  } catch (error) {
    await returnToSafetyCopy(ws, error);
    throw error;
  }
}

async function returnToSafetyCopy(ws: WorkspaceDatabase, cause: unknown): Promise<void> {
  const { status } = await recoverInterruptedRestore(ws.workspacePath);
  if (status === 'failed') {
    ws.recoveryRequired = true;
    throw new Error(
      'The previous restore did not finish safely. Your safety copy and recovery record have been kept. Reopen Recovery before continuing.',
      { cause },
    );
  }
  await ws.openFromFile().catch(() => {}); // it may have had no database before
}
