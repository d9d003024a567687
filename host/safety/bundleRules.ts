import { isAbsolute, type PlatformPath, posix, win32 } from 'node:path';
import { DB_NAME } from './paths';

/** The data folders of a workspace, which a backup carries and a restore replaces, in this order. */
export const NATIVE_FOLDERS = ['imports', 'exports', 'attachments', 'media', 'covers'] as const;
export const NATIVE_STATE_FILE = 'native-author-state.json';
export const NATIVE_MANIFEST_FILE = 'native-backup.json';

/** The files and folders that belong to a backup. Others in its folder are ignored. */
export const NATIVE_ENTRIES: readonly string[] = [DB_NAME, NATIVE_STATE_FILE, ...NATIVE_FOLDERS];

const isInDataFolder = (name: string): boolean =>
  NATIVE_FOLDERS.some((folder) => name.startsWith(`${folder}/`));

/** Whether a backup may contain a file with this relative path, as "media/map.png". */
export const allowed = (name: string): boolean => NATIVE_ENTRIES.includes(name) || isInDataFolder(name);

/** Whether a file isn't the author's: macOS and Windows make some in opened folders, Word one beside an open text. */
export const isSystemFile = (name: string): boolean =>
  /^(\._.*|~\$.*|\.DS_Store|Thumbs\.db|desktop\.ini)$/i.test(name.slice(name.lastIndexOf('/') + 1));

/** Whether a file's relative path can't lead out of the folder, as "../" or an absolute path would. */
export const safe = (name: string): boolean =>
  !isAbsolute(name) &&
  !name.includes('\\') &&
  name.split('/').every((segment) => segment !== '' && segment !== '.' && segment !== '..');

/** The `path` module for an absolute path from any system: a library may have been written on Windows. */
export const rulesOf = (path: string): PlatformPath => (/^([a-z]:[\\/]|\\\\)/i.test(path) ? win32 : posix);

/** A file's path relative to the workspace at `root`. Null if it isn't in one of the workspace's data folders. */
export function ownedRelative(path: string, root: string): string | null {
  const rules = rulesOf(path);
  if (!rules.isAbsolute(path) || rules !== rulesOf(root)) return null;
  const name = rules.relative(root, path).replaceAll(rules.sep, '/');
  return safe(name) && isInDataFolder(name) ? name : null;
}

/** A backup that was chosen for import or restore and is refused. */
export class NativeBackupInputError extends Error {
  readonly stage = 'input-validation';

  constructor(
    readonly code: 'NATIVE_BACKUP_PORTABLE' | 'NATIVE_BACKUP_INVALID',
    readonly reason: string,
  ) {
    super(code);
    this.name = 'NativeBackupInputError';
  }
}

/** Thrown for a backup that has lost files or texts, until the author has agreed to restore the rest. */
export class DamagedBackupError extends Error {
  constructor(readonly lost: string[]) {
    super('The backup is damaged.');
  }
}
