import { existsSync } from 'node:fs';
import { open, readFile, rm, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { MemoryDatabase, undoUnfinishedChange } from './engine';
import { type Damage, mend, openDamaged, TEXTS_LOST, wholeSize } from './mending';

/** What a library's file gave. */
export interface LibraryFile {
  /** The caller's own, who closes it. */
  database: MemoryDatabase;
  /** Of the file that was read: see `fileVersion`. */
  version: string;
  /** Of the file: `database` is free of it. */
  damage: Damage;
  /** What is gone or has a gap, by title, as far as the library knows it. */
  missing: string[];
}

/** For whom a part of the texts is not enough: Recovery is there for such a file. */
export function withAllTexts(file: LibraryFile): LibraryFile {
  if (file.damage !== 'texts-lost') return file;
  file.database.close();
  throw new Error(TEXTS_LOST);
}

async function load(path: string): Promise<LibraryFile> {
  const version = await fileVersion(path);
  const [first] = await unfinishedChanges(path);
  if (first && (await isOutlived(path, first))) await dropUnfinishedChanges(path);
  const endings = await unfinishedChanges(path);
  const isHalfChanged = endings.includes('-journal');
  const found = await (isHalfChanged ? openHalfChanged(path) : openWhole(path, endings.includes('-wal')));
  const { database, damage } = mend(found);
  return { database, version, damage: isHalfChanged && damage === 'none' ? 'mended' : damage, missing: [] };
}

async function openWhole(path: string, hasLog: boolean): Promise<MemoryDatabase> {
  const file = await open(path, 'r');
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(100), 0, 100, 0);
    // SQLite would take it for a new database, which would then be filled and written over.
    if (bytesRead === 0) throw new Error('Database file is empty.');
    if (hasLog && buffer[18] === 2)
      throw new Error(
        `Another program left changes to this database in "${basename(path)}-wal". Close it there, then open it again.`,
      );
    // Filled up with empty pages it could pass for whole, with a chapter that ends too early.
    if ((await file.stat()).size < wholeSize(buffer)) {
      openDamaged(await readFile(path)).close();
      throw new Error(TEXTS_LOST);
    }
    return await MemoryDatabase.openFile(file);
  } finally {
    await file.close();
  }
}

const openHalfChanged = async (path: string): Promise<MemoryDatabase> =>
  MemoryDatabase.open(undoUnfinishedChange(await readFile(path), await readFile(`${path}-journal`)));

/** Says whether a file is still the one that was looked at. A second name for it is no change. */
export async function fileVersion(path: string): Promise<string> {
  const { dev, ino, size, mtimeNs } = await stat(path, { bigint: true });
  return [dev, ino, size, mtimeNs].join(':');
}

let isStarting = false;
let lookedAt: (LibraryFile & { path: string }) | null = null;

/**
 * A start looks into libraries before it opens one, nearly always the first, and loading a large one takes longer
 * than everything else: the first database that `start` looks into stays loaded until `openLibraryFile`.
 */
export async function loadingOnce<T>(start: () => Promise<T>): Promise<T> {
  isStarting = true;
  try {
    return await start();
  } finally {
    isStarting = false;
    lookedAt?.database.close();
    lookedAt = null;
  }
}

/** `look` gets a private copy of the database and must change nothing. */
export async function lookIntoDatabaseFile<T>(
  path: string,
  look: (database: MemoryDatabase) => T,
): Promise<T> {
  const loaded = withAllTexts(await load(path));
  try {
    return look(loaded.database);
  } finally {
    if (isStarting && !lookedAt) lookedAt = { ...loaded, path };
    else loaded.database.close();
  }
}

/**
 * The one way to read a library's file, wherever it comes from. It gives what can be read of it, and fails only when
 * the file is none of ours; the caller decides whether a part is enough.
 */
export async function openLibraryFile(path: string): Promise<LibraryFile> {
  const known = lookedAt;
  lookedAt = null;
  isStarting = false; // a second large library would only fill the memory
  if (known?.path === path && known.version === (await fileVersion(path).catch(() => null))) return known;
  known?.database.close();
  return load(path);
}

const ENDINGS = ['-journal', '-wal'];

/** What another SQLite program that was cut off left beside a database: without it the file is half changed. */
export async function unfinishedChanges(path: string): Promise<string[]> {
  const found: string[] = [];
  // Every save asks: of a file that is not there the system knows it at once.
  for (const ending of ENDINGS.filter((name) => existsSync(path + name))) {
    const file = await open(path + ending, 'r').catch(() => null);
    const start = await file?.read(Buffer.alloc(1), 0, 1, 0).finally(() => file.close());
    // A journal that begins with zero belongs to a change that was finished.
    if (start?.bytesRead && (ending === '-wal' || start.buffer[0] !== 0)) found.push(ending);
  }
  return found;
}

/** For a database file that has just been replaced: what belonged to the old one would be worked into it. */
export async function dropUnfinishedChanges(path: string): Promise<void> {
  for (const ending of await unfinishedChanges(path)) await rm(path + ending, { force: true });
}

/**
 * A save that was killed before it could drop them. Its copy of the old file shares both files until the new one is in
 * place, and then only what lies beside it.
 */
async function isOutlived(path: string, ending: string): Promise<boolean> {
  const [beside, file] = await Promise.all([stat(path + ending), stat(path)]);
  return beside.nlink > 1 && file.nlink === 1;
}
