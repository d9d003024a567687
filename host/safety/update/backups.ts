import { existsSync, statSync } from 'node:fs';
import { resolve } from 'node:path';
import type { NativeAuthorState } from '../../../shared/records';
import { normalizeWorkspacePath } from '../../database/registry/workspacePaths';
import type { LorewickDatabase } from '../../workspace/lorewickDatabase';
import { besideHost } from '../besideHost';
import { projectIds } from '../bundle';
import { openNativeDatabase } from '../bundleDatabase';
import { scanWorkspaceCandidates, type WorkspaceCandidate } from '../discovery';
import type { CaptureAuthorState } from '../handshake';
import { BACKUP_DIR_PREFIX, bundleDirFor } from '../journal';
import { databaseFilePath } from '../places';
import { evaluateWorkspaceDataSignals } from '../signals';

interface LibraryBackup {
  workspacePath: string;
  backupPath: string;
}

interface SkippedLibrary {
  workspacePath: string;
  reason: string;
}

export interface PreUpdateBackupResult {
  ok: boolean;
  backups: LibraryBackup[];
  skipped: SkippedLibrary[];
  error?: string;
}

/** The folders that may hold an author's work, each once. */
export const selectProtectedCandidatePaths = (candidates: readonly WorkspaceCandidate[]): string[] => [
  ...new Set(
    candidates.filter(({ path }) => path && existsSync(path)).map(({ path }) => normalizeWorkspacePath(path)),
  ),
];

type Copy = { ok: true; backupPath: string } | { ok: false; skipped: boolean; error: string };

/** Backs up a library that is not open, and never opens it for writing. */
export async function createReadonlyWorkspaceBackup(
  workspacePath: string,
  authorState?: NativeAuthorState | null | (() => Promise<NativeAuthorState>),
): Promise<Copy> {
  const path = resolve(workspacePath);
  const problem = problemOf(path);
  if (problem) return { ok: false, ...problem };
  try {
    const state = typeof authorState === 'function' ? await authorState() : authorState;
    const backupPath = bundleDirFor(path, BACKUP_DIR_PREFIX);
    await besideHost('createNativeBundle', path, backupPath, state);
    return { ok: true, backupPath };
  } catch (error) {
    console.error(error);
    return {
      ok: false,
      skipped: false,
      error: 'A workspace could not be safely backed up. The update was not installed.',
    };
  }
}

/** A folder without a database has nothing to lose; an empty or unreadable database may have. */
function problemOf(path: string): { skipped: boolean; error: string } | null {
  const skip = (error: string) => ({ skipped: true, error });
  const fail = (error: string) => ({ skipped: false, error });
  try {
    const folder = statSync(path, { throwIfNoEntry: false });
    if (!folder) return skip('Workspace directory does not exist.');
    if (!folder.isDirectory()) return skip('Workspace path is not a directory.');
  } catch {
    return skip('Workspace path is unreadable.');
  }
  try {
    const database = statSync(databaseFilePath(path), { throwIfNoEntry: false });
    if (!database) return skip('Workspace has no lorewick.db.');
    return database.size === 0 ? fail('Workspace lorewick.db is empty.') : null;
  } catch {
    return fail('Workspace lorewick.db is unreadable.');
  }
}

/** Before the application is replaced, every library on this computer gets a backup that has been checked. */
export async function backupAllWorkspaces(
  userDataPath: string,
  activeDatabase: LorewickDatabase,
  capture?: CaptureAuthorState,
): Promise<PreUpdateBackupResult> {
  const backups: LibraryBackup[] = [];
  const failed = (error: string): PreUpdateBackupResult => ({ ok: false, backups, skipped, error });
  const { candidates } = await scanWorkspaceCandidates(userDataPath);
  const skipped: SkippedLibrary[] = candidates
    .filter(({ id, path }) => id.startsWith('config-') && path && !existsSync(databaseFilePath(path)))
    .map(({ path }) => ({
      workspacePath: path,
      reason: 'Workspace unavailable; its registration was retained.',
    }));
  const activePath = normalizeWorkspacePath(activeDatabase.workspacePath);
  if (!existsSync(databaseFilePath(activePath))) {
    return failed('The active workspace is unavailable. Reconnect it before preparing an update.');
  }
  const paths = selectProtectedCandidatePaths(candidates);
  if (!paths.includes(activePath)) paths.unshift(activePath);
  for (const workspacePath of paths) {
    const copy =
      workspacePath === activePath
        ? await backUpOpenLibrary(activeDatabase, capture)
        : await backUpLibrary(workspacePath, capture);
    if (copy.ok) backups.push({ workspacePath, backupPath: copy.backupPath });
    else if (copy.skipped) skipped.push({ workspacePath, reason: copy.error });
    else return failed(copy.error);
  }
  return { ok: true, backups, skipped };
}

async function backUpOpenLibrary(database: LorewickDatabase, capture?: CaptureAuthorState): Promise<Copy> {
  const ids = () => database.listProjects().map(({ id }) => id);
  const { backup } = await database.createBackup(capture && (() => capture(database.databasePath, ids())));
  return { ok: true, backupPath: backup.path };
}

async function backUpLibrary(workspacePath: string, capture?: CaptureAuthorState): Promise<Copy> {
  const { state, hasUserData } = await evaluateWorkspaceDataSignals(workspacePath);
  const databasePath = databaseFilePath(workspacePath);
  const copy = await createReadonlyWorkspaceBackup(
    workspacePath,
    capture && (async () => capture(databasePath, await readProjectIds(databasePath))),
  );
  if (!copy.ok) return copy;
  const verdict = await besideHost('verifyLorewickBackupBundle', {
    backupPath: copy.backupPath,
    sourceWorkspacePath: workspacePath,
    requireUserDataIfSourceHasData: state !== 'corrupted',
    sourceHasUserData: hasUserData,
  });
  return verdict.ok ? copy : { ok: false, skipped: false, error: verdict.error };
}

async function readProjectIds(databasePath: string): Promise<string[]> {
  const db = await openNativeDatabase(databasePath);
  try {
    return projectIds(db);
  } finally {
    db.close();
  }
}
