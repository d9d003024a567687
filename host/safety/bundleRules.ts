import { isAbsolute, type PlatformPath, posix, win32 } from 'node:path';
import { DB_NAME } from './places';

/** The data folders of a workspace, which a backup carries and a restore replaces, in this order. */
export const NATIVE_FOLDERS = ['imports', 'exports', 'attachments', 'media', 'covers'] as const;
export const NATIVE_STATE_FILE = 'native-author-state.json';
export const NATIVE_MANIFEST_FILE = 'native-backup.json';

/** Everything else in a bundle's folder is neither copied nor looked at. */
export const NATIVE_ENTRIES: readonly string[] = [DB_NAME, NATIVE_STATE_FILE, ...NATIVE_FOLDERS];

const isInDataFolder = (name: string): boolean =>
  NATIVE_FOLDERS.some((folder) => name.startsWith(`${folder}/`));

/** Whether a bundle may hold an entry of this name. */
export const allowed = (name: string): boolean => NATIVE_ENTRIES.includes(name) || isInDataFolder(name);

/** What systems put into folders by themselves: one look at a backup on a stick is enough. */
export const isSystemFile = (name: string): boolean =>
  /^(\._.*|\.DS_Store|Thumbs\.db|desktop\.ini)$/i.test(name.slice(name.lastIndexOf('/') + 1));

/** Whether a name stays below the folder that it is joined to. */
export const safe = (name: string): boolean =>
  !isAbsolute(name) &&
  !name.includes('\\') &&
  name.split('/').every((segment) => segment !== '' && segment !== '.' && segment !== '..');

/** The rules by which an absolute path was written: a library may come from Windows, or go there. */
export const rulesOf = (path: string): PlatformPath => (/^([a-z]:[\\/]|\\\\)/i.test(path) ? win32 : posix);

/** The entry name of an absolute path in one of the data folders of the workspace at `root`. */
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

/** A backup that gives back only a part, where the author has not agreed to that yet. */
export class DamagedBackupError extends Error {
  constructor(readonly lost: string[]) {
    super('The backup is damaged.');
  }
}
