import { existsSync, statSync } from 'node:fs';
import { open, rm, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { getEnvironmentData, setEnvironmentData } from 'node:worker_threads';
import { MemoryDatabase, undoUnfinishedChange } from './engine';
import { hasGap, holdsRowsAlone } from './fileTables';
import { isCutOff, isLoss, isWhole, type Rescue, rescue, TEXTS_LOST } from './mending';
import { isRefused, readRegularFile, readWhatIsLeft, requireRegularFile } from './regularFile';
import { applySchema, dropForeignTriggers } from './schema/apply';
import { dropUnsoundTags, validateTagIntegrity } from './tags/integrity';

/** What a library's file gave. The database is free of the damage, and the caller's own, who closes it. */
export interface LibraryFile extends Rescue {
  /** Of the file that was read: see `fileVersion`. */
  version: string;
}

/** For whom a part is enough. One tag that a disk has damaged would keep all of the library closed. */
export function withSoundTags(file: LibraryFile): LibraryFile {
  const { database, damage } = file;
  try {
    validateTagIntegrity(database);
    return file;
  } catch {
    applySchema(database);
    dropUnsoundTags(database);
    return { ...file, damage: isLoss(damage) ? damage : 'history-lost' };
  }
}

/**
 * The one way to read a library's file, wherever it comes from. It gives what can be read of it, and fails only when
 * the file is none of ours; the caller decides whether a part is enough.
 */
export async function openLibraryFile(path: string): Promise<LibraryFile> {
  await requireRegularFile(path);
  const version = await fileVersion(path);
  const [first] = await unfinishedChanges(path);
  if (first && (await isOutlived(path, first))) await dropUnfinishedChanges(path);
  const endings = await unfinishedChanges(path);
  await refuseUnreadable(path, endings.includes('-wal'));
  const isHalfChanged = endings.includes('-journal');
  let left: ReturnType<ReadLeft> | undefined;
  const readLeft = () => {
    left ??= readWhatIsLeft(path); // once: a failing disk takes its time
    return left;
  };
  // What can't be undone is read as it is.
  const undone = isHalfChanged ? await undoChange(path, readLeft).catch(() => null) : null;
  const found = await read(path, undone, readLeft);
  if (isHalfChanged) {
    if (found.damage === 'none') found.damage = 'mended';
  } else if (found.damage !== 'none') {
    const { content, isAll } = await readLeft();
    const isPart = found.damage === 'mended' || !isAll ? isCutOff(content) : !isWhole(content);
    // What has come of it so far must not be saved over what is still on its way.
    if (isPart) found.damage = 'texts-lost';
  }
  return { ...found, version };
}

const lossIn = (version: string): string => `texts lost in ${version}`;

/**
 * For whom a part of the texts is not enough: Recovery is there for such a file. A start and Recovery ask several times,
 * and to gather what is left takes long: threads that are started later know the answer too.
 */
export async function openCompleteLibrary(path: string): Promise<LibraryFile> {
  const isKnown = getEnvironmentData(lossIn(await fileVersion(path))) !== undefined;
  // What another program left beside the file may have come since, and make it whole.
  if (!isKnown || (await unfinishedChanges(path)).length > 0) {
    const file = await openLibraryFile(path);
    if (file.damage !== 'texts-lost') return file;
    file.database.close();
    setEnvironmentData(lossIn(file.version), true);
  }
  throw new Error(TEXTS_LOST);
}

/** Whether a sync program may still be bringing a part of the file. */
export async function isArriving(path: string): Promise<boolean> {
  const { content, isAll } = await readWhatIsLeft(path);
  return isAll && !isWhole(content);
}

async function refuseUnreadable(path: string, hasLog: boolean): Promise<void> {
  const file = await open(path, 'r');
  const start = await file
    .read(Buffer.alloc(100), 0, 100, 0)
    .catch((error) => {
      if (!isRefused(error)) throw error;
    })
    .finally(() => file.close());
  if (!start) return;
  const { buffer, bytesRead } = start;
  // SQLite would take it for a new database, which would then be filled and written over.
  if (bytesRead === 0) throw new Error('Database file is empty.');
  if (hasLog && buffer[18] === 2)
    throw new Error(
      `Another program left changes to this database in "${basename(path)}-wal". Close it there, then open it again.`,
    );
}

type ReadLeft = () => ReturnType<typeof readWhatIsLeft>;

/** SQLite gets only what it finds sound, and what can't make it run on. */
async function read(path: string, undone: Buffer | null, readLeft: ReadLeft): Promise<Rescue> {
  let problem: unknown;
  // A journal that some other file has left here makes a ruin of this one.
  for (const image of undone ? [undone, null] : [null])
    try {
      const database = image ? MemoryDatabase.open(image) : await openWhole(path);
      if (isSound(database)) return { database, damage: 'none', missing: [], untitled: 0 };
      database.close();
    } catch (error) {
      problem = error;
    }
  try {
    return rescue(undone ?? (await readLeft()).content);
  } catch (error) {
    throw problem ?? error;
  }
}

async function openWhole(path: string): Promise<MemoryDatabase> {
  const file = await open(path, 'r');
  return MemoryDatabase.openFile(file).finally(() => file.close());
}

const undoChange = async (path: string, readLeft: ReadLeft): Promise<Buffer> =>
  Buffer.from(undoUnfinishedChange((await readLeft()).content, await readRegularFile(`${path}-journal`)));

function isSound(db: MemoryDatabase): boolean {
  try {
    const parts = db.rows("SELECT type, name, sql FROM sqlite_master WHERE sql <> ''");
    const isPlain = parts.every(({ type, sql }) =>
      type === 'trigger' ? /^CREATE TRIGGER /i.test(String(sql)) : holdsRowsAlone(String(sql)),
    );
    // The beginning of another database may lie over a library, which goes on behind its end.
    const isAnother = !parts.some(({ name }) => name === 'documents') && hasMoreBehind(db);
    // The engine takes the texts of other programs, which may be UTF-16, for UTF-8.
    if (!isPlain || isAnother || db.withImage((image) => Number(image[59]) > 1)) return false;
    dropForeignTriggers(db);
    return db.first('PRAGMA integrity_check(1)')?.integrity_check === 'ok' && !hasGap(db);
  } catch {
    return false;
  }
}

const hasMoreBehind = (db: MemoryDatabase): boolean =>
  db.withImage(({ length }) => length) > db.number('PRAGMA page_count') * db.number('PRAGMA page_size');

/** Says whether a file is still the one that was looked at. A second name for it is no change. */
export async function fileVersion(path: string): Promise<string> {
  const found = await stat(path, { bigint: true });
  const { dev, ino, size, mtimeNs } = found;
  const version = [dev, ino, size, mtimeNs].join(':');
  // Where a disk counts only seconds, two quick saves may differ in nothing but what SQLite writes at the beginning.
  const isCoarse = mtimeNs % 1_000_000_000n === 0n && found.isFile();
  return isCoarse ? `${version}:${await startOf(path)}` : version;
}

async function startOf(path: string): Promise<string> {
  const file = await open(path, 'r').catch(() => null);
  const start = Buffer.alloc(100);
  await file
    ?.read(start, 0, start.length, 0)
    .catch(() => {})
    .finally(() => file.close());
  return start.toString('hex');
}

/** `look` gets a private copy of the database and must change nothing. */
export async function lookIntoDatabaseFile<T>(
  path: string,
  look: (database: MemoryDatabase) => T,
): Promise<T> {
  const { database } = await openCompleteLibrary(path);
  try {
    return look(database);
  } finally {
    database.close();
  }
}

const ENDINGS = ['-journal', '-wal'];

/** What another SQLite program that was cut off left beside a database: without it the file is half changed. */
export async function unfinishedChanges(path: string): Promise<string[]> {
  const found: string[] = [];
  // Every save asks: of a file that is not there the system knows it at once.
  for (const ending of ENDINGS.filter((name) => existsSync(path + name) && statSync(path + name).isFile())) {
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
