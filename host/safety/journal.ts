import { existsSync, realpathSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, resolve } from 'node:path';
import { writeFileAtomically } from '../database/atomicFile';
import { timestampSlug } from '../database/keptCopies';
import { readRegularFile } from '../database/regularFile';
import type { NativeBackupManifest } from './bundle';
import { BACKUP_EXT } from './places';

/** The record of a restore under way. While it lies in a workspace folder, the folder's files are not to be trusted. */
const RESTORE_JOURNAL_FILENAME = '.restore-journal.json';
export const STAGING_DIR_PREFIX = '.restore-staging-';
export const OLD_DIR_PREFIX = '.restore-old-';
export const SNAPSHOT_DIR_PREFIX = 'pre-restore-';
export const BACKUP_DIR_PREFIX = 'the-lorewick-backup-';
export const IMPORTED_PREFIX = 'imported-';

export const RESTORE_UNFINISHED =
  'The previous restore did not finish safely. Its recovery record has been preserved.';

const RESTORE_PHASES = [
  'snapshot-created',
  'staged',
  'stage-verified',
  'committing',
  'verifying',
  'done',
  'rolling-back',
  'rollback-verified',
  'recovery-required',
] as const;

export interface RestoreJournal {
  version: 1;
  phase: (typeof RESTORE_PHASES)[number];
  workspacePath: string;
  backupPath: string;
  /** The copy of the workspace from just before the restore. */
  snapshotPath: string;
  stagingPath: string;
  /** Receives the live entries that the restore replaces. */
  oldPath: string;
  startedAt: string;
  updatedAt: string;
  /** The staged copy's manifest, from the moment its files begin to replace the live ones. */
  expected?: NativeBackupManifest;
}

export const restoreJournalPath = (workspacePath: string): string =>
  join(workspacePath, RESTORE_JOURNAL_FILENAME);

export const hasRestoreJournal = (workspacePath: string): boolean =>
  existsSync(restoreJournalPath(workspacePath));

export const writeRestoreJournal = (workspacePath: string, journal: RestoreJournal): Promise<void> =>
  writeFileAtomically(restoreJournalPath(workspacePath), `${JSON.stringify(journal, null, 2)}\n`);

/** Written to the disk before anything that follows it. */
export async function writePhase(
  record: Omit<RestoreJournal, 'phase' | 'updatedAt'>,
  phase: RestoreJournal['phase'],
): Promise<RestoreJournal> {
  const journal = { ...record, phase, updatedAt: new Date().toISOString() };
  await writeRestoreJournal(journal.workspacePath, journal);
  return journal;
}

export const clearRestoreJournal = (workspacePath: string): Promise<void> =>
  rm(restoreJournalPath(workspacePath), { force: true });

/**
 * Null when there is none. What it names is moved and deleted, so a journal that points anywhere outside its own
 * workspace is refused.
 */
export async function readRestoreJournal(workspacePath: string): Promise<RestoreJournal | null> {
  if (!hasRestoreJournal(workspacePath)) return null;
  try {
    return checkJournal(
      JSON.parse(String(await readRegularFile(restoreJournalPath(workspacePath)))),
      workspacePath,
    );
  } catch {
    throw new Error(
      'The previous restore did not finish safely. Its recovery record needs assistance; your files have not been replaced.',
    );
  }
}

function checkJournal(journal: RestoreJournal, workspacePath: string): RestoreJournal {
  const workspace = resolve(workspacePath);
  const backups = join(workspace, 'backups');
  const isHere = realpathSync(journal.workspacePath) === realpathSync(workspace);
  if (journal.version !== 1 || !isHere || !RESTORE_PHASES.includes(journal.phase)) throw new Error();
  return {
    ...journal,
    workspacePath: workspace,
    snapshotPath: childOf(backups, journal.snapshotPath, (name) => name.endsWith(BACKUP_EXT)),
    stagingPath: childOf(workspace, journal.stagingPath, (name) => name.startsWith(STAGING_DIR_PREFIX)),
    oldPath: childOf(workspace, journal.oldPath, (name) => name.startsWith(OLD_DIR_PREFIX)),
  };
}

/** The path as a direct child of `folder`, which may since have been reached by another way. */
function childOf(folder: string, path: string, isExpected: (name: string) => boolean): string {
  const name = basename(path);
  const parent = dirname(resolve(path));
  const isDirect = parent === folder || (existsSync(parent) && realpathSync(parent) === realpathSync(folder));
  if (!isAbsolute(path) || !isDirect || !isExpected(name)) throw new Error();
  return join(folder, name);
}

export const bundleDirFor = (workspacePath: string, prefix: string): string =>
  join(workspacePath, 'backups', `${prefix}${timestampSlug()}${BACKUP_EXT}`);
