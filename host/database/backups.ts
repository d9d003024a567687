import { realpathSync } from 'node:fs';
import { readdir, rm, stat } from 'node:fs/promises';
import { isAbsolute, join, relative, sep } from 'node:path';
import type { BackupRecord } from '../../shared/records';
import type { WorkspaceDatabase } from './workspaceDatabase';

const BACKUP_EXTENSIONS = ['.db', '.lorewick-backup'];

const backupsFolder = (ws: WorkspaceDatabase) => join(ws.workspacePath, 'backups');

/** The workspace's backups, newest first. */
async function listBackupRecords(ws: WorkspaceDatabase): Promise<BackupRecord[]> {
  const names = await readdir(backupsFolder(ws)).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return [];
    throw error;
  });
  const backups = names.filter((name) => BACKUP_EXTENSIONS.some((extension) => name.endsWith(extension)));
  const records = await Promise.all(backups.map((name) => readBackup(join(backupsFolder(ws), name), name)));
  return records.sort((one, other) => other.createdAt.localeCompare(one.createdAt));
}

async function readBackup(path: string, filename: string): Promise<BackupRecord> {
  const found = await stat(path);
  const sizeBytes = found.isDirectory() ? await getDirectorySize(path) : found.size;
  return { filename, path, sizeBytes, createdAt: found.mtime.toISOString() };
}

async function getDirectorySize(folder: string): Promise<number> {
  const entries = await readdir(folder, { withFileTypes: true });
  const sizes = entries.map(async (entry) => {
    const path = join(folder, entry.name);
    return entry.isDirectory() ? getDirectorySize(path) : (await stat(path)).size;
  });
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
}

/** The real path of one backup: strictly inside the folder, or deleting it could remove every backup. */
export function resolveManagedBackupPath(ws: WorkspaceDatabase, backupPath: string): string {
  const path = realPath(backupPath);
  const root = realPath(backupsFolder(ws));
  const inside = path && root && relative(root, path);
  if (!inside || isAbsolute(inside) || inside.split(sep)[0] === '..')
    throw new Error('Backup file not found.');
  return path;
}

function realPath(path: string): string | null {
  try {
    return realpathSync.native(path);
  } catch {
    return null;
  }
}

const listBackups = async (ws: WorkspaceDatabase) => ({ backups: await listBackupRecords(ws) });

async function deleteBackup(ws: WorkspaceDatabase, { backupPath }: { backupPath: string }) {
  const path = resolveManagedBackupPath(ws, backupPath);
  await rm(path, { recursive: true, force: true, maxRetries: 3, retryDelay: 100 });
  return listBackups(ws);
}

/** What the author can ask for already, and what the answer is until it is built. */
const notBuilt = (what: string) => async (): Promise<never> => {
  throw new Error(`${what} is not built yet. Your library and its backups have been left as they are.`);
};

export const backupOperations = {
  coordinated: {
    listBackups,
    deleteBackup,
    createBackup: notBuilt('Making a backup'),
    importBackup: notBuilt('Adding a backup'),
    exportBackup: notBuilt('Exporting a backup'),
    restoreBackup: notBuilt('Restoring a backup'),
    importAtticusBackup: notBuilt('Importing an Atticus backup'),
  },
  direct: {},
};
