import { randomInt } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { LibraryNotice } from '../../shared/records';
import { renamePatiently, replaceFile, writeWhole } from './atomicFile';
import {
  dropUnfinishedChanges,
  fileVersion,
  type LibraryFile,
  openCompleteLibrary,
  openLibraryFile,
  unfinishedChanges,
  withSoundTags,
} from './databaseFile';
import { MemoryDatabase } from './engine';
import {
  CHANGED_ELSEWHERE_PREFIX,
  DAMAGED_PREFIX,
  keepDatabaseFile,
  listTitles,
  timestampSlug,
} from './keptCopies';
import { isLoss, isWhole } from './mending';
import { forgetSaves, holdsAllOf, noteSave } from './pastSaves';
import { readRegularFile, readWhatIsLeft } from './regularFile';
import { putInPlace, replaceLibrary } from './replacing';

/** Of a folder in which a workspace is being made. */
export const NEW_WORKSPACE_PREFIX = '.new-workspace-';

/**
 * The file that an open workspace is saved in. What anybody else has put in its place is kept among the backups before
 * it is replaced.
 */
export class WorkspaceFile {
  readonly path: string;
  readonly #tell: (notice: LibraryNotice) => void;
  /**
   * Of the file as last read or written: any other in its place is the work of somebody else. Null while there is none
   * of this workspace.
   */
  #version: string | null = null;
  /** Of the file; the database that was read from it is free of it. */
  #damage: Damage = SOUND;
  /**
   * Written with every save. A later file with one mark holds all that the earlier one did, so that two computers that
   * write into one file in turn don't fill the disk with copies.
   */
  #mark = newMark();
  /**
   * What the file holds, in a buffer that is kept: fresh memory for each save would cost more than the save. Null until
   * the first change of an opened library: up to then the live database says it.
   */
  #image: { buffer: Buffer; length: number } | null = null;
  /** The beginning of the file as last read or written, where SQLite counts the changes. */
  #start: Buffer | null = null;
  /** The live database as it was when it was last equal to the file. */
  #stamp: string | null = null;

  constructor(path: string, tell: (notice: LibraryNotice) => void) {
    this.path = path;
    this.#tell = tell;
  }

  get image(): Uint8Array | null {
    return this.#image?.buffer.subarray(0, this.#image.length) ?? null;
  }

  /** Whether a live database is as it was saved. */
  holds(live: MemoryDatabase): boolean {
    return live.stamp === this.#stamp;
  }

  get isDamaged(): boolean {
    return this.#damage.damage !== 'none';
  }

  /** A database with what the file holds now. Where texts are lost, it opens only for whom a part is enough. */
  async open(takesPart = false): Promise<MemoryDatabase> {
    const { database, version, damage, missing, untitled } = takesPart
      ? withSoundTags(await openLibraryFile(this.path))
      : await openCompleteLibrary(this.path);
    this.#version = version;
    this.#mark = newMark();
    this.#damage = { damage, missing, untitled };
    this.#image = null;
    this.#start = database.withImage(startOf);
    this.#stamp = database.stamp;
    if (isLoss(damage)) forgetSaves(database);
    return database;
  }

  /** A database as it was saved last; null when there is no image of it. */
  openSaved(): MemoryDatabase | null {
    const { image } = this;
    if (!image) return null;
    const database = MemoryDatabase.open(image);
    this.#stamp = database.stamp;
    return database;
  }

  /** Has a way back from a change that is about to begin. */
  prepareChange(live: MemoryDatabase): void {
    if (!this.#image && this.#version !== null) this.#keepImageOf(live);
  }

  /** Nothing is known of a file any more, and the next save makes a new one. */
  forget(): void {
    this.#version = null;
    this.#image = null;
    this.#stamp = null;
  }

  async save(live: MemoryDatabase): Promise<void> {
    let stamp = '';
    let start: Buffer | null = null;
    const isNew = this.#version === null;
    const write = (descriptor: number) => {
      if (!isNew) noteSave(live, this.#mark.toString(36));
      live.run(`PRAGMA application_id = ${this.#mark}`);
      stamp = live.stamp;
      start = live.withImage(startOf);
      live.withImage((image) => writeWhole(descriptor, image));
    };
    // A workspace that was moved away, or whose disk was unplugged, is not begun anew in its old place.
    this.#version =
      this.#version !== null || existsSync(dirname(this.path))
        ? await replaceLibrary(this.path, write, () => this.#keepWhatOthersWrote())
        : await this.#saveInNewFolder(write);
    this.#damage = SOUND;
    this.#start = start;
    const isChanged = live.stamp !== stamp; // while the file was being synced
    const saved = isChanged ? await readFile(this.path).catch(() => null) : null;
    // Somebody else may have replaced it since.
    if (!saved || (await this.isReplaced())) return this.postpone(live);
    this.#keepImage(saved);
    this.#stamp = stamp;
  }

  /** The folder comes with its database: one without it would pass for a library that was lost. */
  async #saveInNewFolder(write: (descriptor: number) => void): Promise<string> {
    const target = dirname(this.path);
    await mkdir(dirname(target), { recursive: true });
    const folder = await mkdtemp(join(dirname(target), NEW_WORKSPACE_PREFIX));
    try {
      const file = join(folder, basename(this.path));
      await replaceFile(file, write);
      const version = await fileVersion(file);
      await renamePatiently(folder, target);
      return version;
    } catch (error) {
      await rm(folder, { recursive: true, force: true });
      throw error;
    }
  }

  /** Whether there is a file, on a disk that takes nothing at the moment. */
  isRefusedBy(error: unknown): boolean {
    return this.#version !== null && TAKES_NOTHING.includes(String((error as NodeJS.ErrnoException).code));
  }

  /** From now on a live database counts as saved. The next save writes it. */
  postpone(live: MemoryDatabase): void {
    this.#keepImageOf(live);
    this.#stamp = live.stamp;
  }

  /** Takes note of the file of a workspace that is not open, and makes it whole where another program left it half changed. */
  async settle(): Promise<void> {
    if ((await unfinishedChanges(this.path)).length > 0) {
      try {
        const database = await this.open();
        await this.save(database).finally(() => database.close());
      } catch {
        await keepDatabaseFile(this.path, DAMAGED_PREFIX + timestampSlug());
        await dropUnfinishedChanges(this.path);
      }
    }
    this.#version = await fileVersion(this.path).catch(() => null);
    const isReadable = await readWhatIsLeft(this.path).then(
      ({ isAll }) => isAll,
      () => this.#version === null,
    );
    // No copy holds all of it, and the file itself is kept when another takes its place.
    if (!isReadable) this.#damage = { ...SOUND, damage: 'mended' };
  }

  /** Puts another library's finished file in the place of this one's. */
  async replaceBy(prepared: string): Promise<void> {
    this.#version = await putInPlace(prepared, this.path, () => this.#keepWhatOthersWrote());
  }

  async #keepWhatOthersWrote(): Promise<void> {
    const version = await fileVersion(this.path).catch(() => null);
    if (version === null) return;
    const isKnown = version === this.#version;
    if (isKnown && this.isDamaged) {
      const kept = await keepDatabaseFile(this.path, DAMAGED_PREFIX + timestampSlug());
      const { damage, ...lost } = this.#damage;
      if (isLoss(damage))
        this.#tell({ kind: damage, path: kept, ...lost, list: await listTitles(kept, lost.missing) });
      return;
    }
    const isHalfChanged = (await unfinishedChanges(this.path)).length > 0;
    if (isKnown && !isHalfChanged) return;
    const { content: found } = await readWhatIsLeft(this.path);
    if (!isHalfChanged && this.#isWhatItWas(found)) return;
    // At first under a name of its own: after a sleep it may be another file than the one found.
    const copy = await keepDatabaseFile(this.path, CHANGED_ELSEWHERE_PREFIX + timestampSlug());
    const earlier = isHalfChanged ? null : await this.#earlierCopyOf(found);
    const isLatest = earlier && (await fileVersion(this.path).catch(() => null)) === version;
    if (isLatest) {
      await renamePatiently(copy, earlier);
      await rm(copy, { force: true }); // two names of one file both stay
    }
    this.#tell({ kind: 'changed-elsewhere', path: isLatest ? earlier : copy });
  }

  /** Whether there is another file, or none, where the one with all that was saved should be. */
  async isReplaced(): Promise<boolean> {
    return this.#version !== null && this.#version !== (await fileVersion(this.path).catch(() => null));
  }

  /** Whether the file is still the one that was read or written last, and only touched. */
  #isWhatItWas(found: Buffer): boolean {
    const { image } = this;
    if (!image || !this.#start) return false;
    // Where an opening has changed something for the next save, the image is ahead of the file.
    const isAhead = !this.#start.equals(startOf(image));
    return found.equals(image) || (isAhead && this.#start.equals(startOf(found)));
  }

  /**
   * For a live database that is about to be closed: another file may have taken the place of the one that held its work,
   * an older one too, and then it is nowhere but in memory.
   */
  async keepWhatWasSaved(live: MemoryDatabase): Promise<void> {
    if (!(await this.isReplaced()) || !existsSync(dirname(this.path))) return;
    if (!existsSync(this.path)) return this.save(live);
    if (await hasAllOf(this.path, live)) return;
    let kept = await this.#findCopyWithAllOf(live);
    if (!kept) {
      kept = this.#copyOf(this.#mark);
      await mkdir(dirname(kept), { recursive: true });
      await replaceFile(kept, (descriptor) => live.withImage((image) => writeWhole(descriptor, image)));
    }
    this.#tell({ kind: 'changed-elsewhere', path: kept });
  }

  /** The one that the other computer may have made. */
  async #findCopyWithAllOf(live: MemoryDatabase): Promise<string | undefined> {
    const folder = join(dirname(this.path), 'backups');
    for (const name of await readdir(folder).catch(() => []))
      if (name.startsWith(copyPrefix(this.#mark)) && (await hasAllOf(join(folder, name), live)))
        return join(folder, name);
  }

  /** Where an earlier copy lies, or would, that the file found now may replace: it holds all that is in it. */
  async #earlierCopyOf(found: Buffer): Promise<string | null> {
    const mark = markIn(found);
    // A program that leaves no mark has kept ours, and says nothing about what its next version will hold.
    if (!mark || mark === this.#mark || !isWhole(found)) return null;
    const place = this.#copyOf(mark);
    const earlier = await readFile(place).catch(() => null);
    // A sync program may have brought back an older version.
    return earlier && changesIn(earlier) > changesIn(found) ? null : place;
  }

  /** Nobody else writes there: a computer that wakes up puts no old copy over a newer one. */
  #copyOf(mark: number): string {
    return join(dirname(this.path), 'backups', `${copyPrefix(mark)}-${this.#mark.toString(36)}.db`);
  }

  #keepImage(image: Uint8Array): void {
    if (!this.#image || this.#image.buffer.length < image.length) {
      this.#image = null; // lets go of the old buffer before the new one is made
      // With room for a database that grows a little from save to save.
      this.#image = { buffer: Buffer.allocUnsafeSlow(Math.ceil(image.length * 1.1) + 2 ** 20), length: 0 };
    }
    this.#image.buffer.set(image);
    this.#image.length = image.length;
  }

  #keepImageOf(live: MemoryDatabase): void {
    live.withImage((image) => this.#keepImage(image));
  }
}

/** Whether a library's file holds all that a live database does. */
async function hasAllOf(path: string, live: MemoryDatabase): Promise<boolean> {
  const file = await readRegularFile(path).catch(() => null);
  if (!file || live.withImage((image) => file.equals(image))) return file !== null;
  const found = await openLibraryFile(path).catch(() => null);
  try {
    return found?.damage === 'none' && holdsAllOf(found.database, live);
  } catch {
    return false; // a database of another program
  } finally {
    found?.database.close();
  }
}

type Damage = Pick<LibraryFile, 'damage' | 'missing' | 'untitled'>;
const SOUND: Damage = { damage: 'none', missing: [], untitled: 0 };

const startOf = (file: Uint8Array): Buffer => Buffer.from(file.subarray(0, 100));

/** The mark that a workspace leaves in its file, where SQLite keeps the id of an application. */
const newMark = (): number => randomInt(1, 2 ** 31);
const numberAt = (place: number, file: Buffer): number => (file.length > 100 ? file.readUInt32BE(place) : 0);
const markIn = (file: Buffer): number => numberAt(68, file);
const copyPrefix = (mark: number): string => CHANGED_ELSEWHERE_PREFIX + mark.toString(36);
/** SQLite's own count: it grows with every change of one file. */
const changesIn = (file: Buffer): number => numberAt(24, file);

/** What a full, write-protected or failing disk answers. */
const TAKES_NOTHING = ['ENOSPC', 'EDQUOT', 'EROFS', 'EACCES', 'EPERM', 'EIO'];
