import { open, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { MemoryDatabase } from './engine';

/** The bytes of a database file, in a buffer that may be longer. */
export interface DatabaseImage {
  buffer: Buffer;
  length: number;
}

/** An empty image with room for a database that grows a little from save to save. */
export const imageOf = (size: number): DatabaseImage => ({
  buffer: Buffer.allocUnsafeSlow(Math.ceil(size * 1.1) + 2 ** 20),
  length: 0,
});

export async function readDatabaseFile(path: string): Promise<DatabaseImage> {
  const file = await open(path, 'r');
  try {
    const { size } = await file.stat();
    // SQLite would take it for a new database, which would then be filled and written over.
    if (size === 0) throw new Error('Database file is empty.');
    const image = imageOf(size);
    while (image.length < size) {
      const { bytesRead } = await file.read(image.buffer, image.length, size - image.length, image.length);
      if (bytesRead === 0) break;
      image.length += bytesRead;
    }
    return image;
  } finally {
    await file.close();
  }
}

interface LoadedFile {
  image: DatabaseImage;
  database: MemoryDatabase;
}

async function load(path: string): Promise<LoadedFile> {
  const image = await readDatabaseFile(path);
  return { image, database: MemoryDatabase.open(image.buffer.subarray(0, image.length)) };
}

/** Says whether a file is still the one that was looked at. */
export async function fileVersion(path: string): Promise<string> {
  const { dev, ino, size, mtimeNs, ctimeNs } = await stat(path, { bigint: true });
  return [dev, ino, size, mtimeNs, ctimeNs].join(':');
}

let isStarting = false;
let lookedAt: (LoadedFile & { path: string; version: string }) | null = null;

/**
 * A start looks into libraries before it opens one, nearly always the first, and loading a large one takes longer
 * than everything else: the first database that `start` looks into stays loaded until `openDatabaseFile`.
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
  const version = await fileVersion(path);
  const loaded = await load(path);
  try {
    return look(loaded.database);
  } finally {
    if (isStarting && !lookedAt) lookedAt = { ...loaded, path, version };
    else loaded.database.close();
  }
}

/** The caller owns the database and closes it. */
export async function openDatabaseFile(path: string): Promise<LoadedFile> {
  const known = lookedAt;
  lookedAt = null;
  isStarting = false; // a second large library would only fill the memory
  const isCurrent = known?.path === path && known.version === (await fileVersion(path).catch(() => null));
  if (!isCurrent) known?.database.close();
  const loaded = isCurrent ? known : await load(path);
  try {
    await refuseForeignChanges(path, loaded.image);
    return loaded;
  } catch (error) {
    loaded.database.close();
    throw error;
  }
}

async function refuseForeignChanges(path: string, { buffer }: DatabaseImage): Promise<void> {
  const log = buffer[18] === 2 ? await stat(`${path}-wal`).catch(() => null) : null;
  if (!log?.size) return;
  throw new Error(
    `Another program left changes to this database in "${basename(path)}-wal". Close it there, then open it again.`,
  );
}
