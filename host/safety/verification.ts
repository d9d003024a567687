import { type Stats, statSync } from 'node:fs';
import { openLibraryFile, withAllTexts, withSoundTags } from '../database/databaseFile';
import { isReadableInPart } from '../database/mending';
import { verifyNativeDirectory } from './bundle';
import { assertDatabase } from './bundleDatabase';
import { databaseFilePath } from './places';
import { evaluateWorkspaceDataSignals } from './signals';

interface BackupVerificationInput {
  backupPath: string;
  /** The workspace that the backup belongs to or would replace. */
  sourceWorkspacePath: string;
  /** A backup without any writing is suspicious when its workspace has some. */
  requireUserDataIfSourceHasData?: boolean;
  /** Spares the look at the workspace when it is known. */
  sourceHasUserData?: boolean;
  /** For a copy that the author has chosen: everything that can still be read is enough. */
  takesPart?: boolean;
}

type BackupVerificationResult = { backupPath: string } & ({ ok: true } | { ok: false; error: string });

/** Whether a backup can be relied on: a bundle's folder, or the single database file of an older version. */
export async function verifyLorewickBackupBundle(
  input: BackupVerificationInput,
): Promise<BackupVerificationResult> {
  const { backupPath } = input;
  const error = await problemOf(input);
  return error === null ? { ok: true, backupPath } : { ok: false, backupPath, error };
}

const messageOf = (error: unknown, otherwise: string): string =>
  (error instanceof Error && error.message) || otherwise;

async function problemOf(input: BackupVerificationInput): Promise<string | null> {
  const { backupPath, takesPart } = input;
  let entry: Stats | undefined;
  try {
    entry = statSync(backupPath, { throwIfNoEntry: false });
  } catch {
    return 'Backup path is unreadable.';
  }
  if (!entry) return 'Backup path does not exist.';
  return entry.isDirectory() ? problemOfBundle(input) : problemOfFile(backupPath, entry.size, takesPart);
}

async function problemOfFile(path: string, size: number, takesPart?: boolean): Promise<string | null> {
  if (size === 0) return 'Backup database file is empty.';
  try {
    const found = await openLibraryFile(path);
    const { database } = takesPart ? withSoundTags(found) : withAllTexts(found);
    try {
      assertDatabase(database);
    } finally {
      database.close();
    }
    return null;
  } catch (error) {
    return messageOf(error, 'Could not stat backup file.');
  }
}

async function problemOfBundle(input: BackupVerificationInput): Promise<string | null> {
  const { backupPath } = input;
  try {
    const database = statSync(databaseFilePath(backupPath), { throwIfNoEntry: false });
    if (!database) return 'Backup bundle is missing lorewick.db.';
    if (database.size === 0) return 'Backup lorewick.db is empty.';
  } catch (error) {
    return messageOf(error, 'Could not stat backup lorewick.db.');
  }
  const { state, hasUserData, error } = await evaluateWorkspaceDataSignals(backupPath);
  const isPart = input.takesPart && isReadableInPart(error);
  if ((state === 'corrupted' || state === 'invalid') && !isPart)
    return error ?? 'Backup database failed evaluation.';
  if (
    !hasUserData &&
    !isPart &&
    input.requireUserDataIfSourceHasData !== false &&
    (await hasSourceUserData(input))
  ) {
    return 'Source workspace has user data but backup evaluation reports no user data.';
  }
  try {
    await verifyNativeDirectory(backupPath);
    return null;
  } catch {
    return 'The backup is incomplete, damaged, or missing a required workspace file.';
  }
}

const hasSourceUserData = async (input: BackupVerificationInput): Promise<boolean> =>
  input.sourceHasUserData ?? (await evaluateWorkspaceDataSignals(input.sourceWorkspacePath)).hasUserData;
