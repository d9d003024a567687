import { mkdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { replaceFile, writeWhole } from './atomicFile';
import { type DatabaseImage, imageOf, openDatabaseFile, readDatabaseFile } from './databaseFile';
import { type Database, MemoryDatabase } from './engine';
import { WorkspaceWriter } from './workspaceWriter';

const WORKSPACE_FOLDERS = ['imports', 'exports', 'attachments', 'backups', 'logs'];

/**
 * One workspace folder: its whole database in memory, the queue of changes, and the file that every change ends
 * in. Operations get it as their first argument.
 */
export class WorkspaceDatabase {
  readonly workspacePath: string;
  readonly databasePath: string;
  /** Set after a failed restore: nothing may reach the database until the folder is opened anew. */
  recoveryRequired = false;
  readonly #writer = new WorkspaceWriter();
  #live: MemoryDatabase | null = null;
  /** The live database as it was when it was last equal to the file. */
  #persistedStamp: string | null = null;
  /** What the file holds, in a buffer that is kept: fresh memory for each save would cost more than the save. */
  #image: DatabaseImage | null = null;
  #readCopy: MemoryDatabase | null = null;
  #lastSave: Promise<void> = Promise.resolve();

  constructor(workspacePath: string) {
    this.workspacePath = resolve(workspacePath);
    this.databasePath = join(this.workspacePath, 'lorewick.db');
  }

  /** Take it afresh for each stretch without a wait: it may be another one after any wait. */
  get database(): Database {
    const live = this.#requireLive();
    // Readers never see a change that is still being made.
    const saved = this.writesArePending && this.persistedImage;
    if (!saved || live.stamp === this.#persistedStamp) return live;
    this.#readCopy ??= MemoryDatabase.openForReading(saved);
    return this.#readCopy;
  }

  /** Whether changes of others are queued or running; what is written meanwhile from outside would be lost. */
  get writesArePending(): boolean {
    return this.#writer.busy && !this.#writer.ownsContext;
  }

  /** The bytes of the database file as last read or written. */
  get persistedImage(): Uint8Array | null {
    return this.#image?.buffer.subarray(0, this.#image.length) ?? null;
  }

  /**
   * Runs a change after those asked for before it. When it fails, the database is again what the file holds.
   * Called from inside a running change, it belongs to that one.
   */
  async coordinateWorkspaceMutation<T>(operation: () => Promise<T>): Promise<T> {
    if (this.#writer.ownsContext) return operation();
    return this.#writer.run(async () => {
      try {
        return await operation();
      } catch (error) {
        this.#reopenFromImage();
        throw error;
      } finally {
        this.#dropReadCopy();
      }
    });
  }

  #reopenFromImage(): void {
    const image = this.persistedImage;
    if (this.recoveryRequired || !image) return;
    if (this.#live?.inTransaction === false && this.#live.stamp === this.#persistedStamp) return;
    this.#live?.close();
    this.#live = null; // a closed database must not stay when there is no memory for the new one
    this.#live = MemoryDatabase.open(image);
    this.#persistedStamp = this.#live.stamp;
  }

  /** Writes the database to its file: once, at the end of an operation, and never inside a savepoint. */
  persist(): Promise<void> {
    // Of two that overlap, the older image could otherwise be the last to arrive.
    const saved = this.#lastSave.then(() => this.#writeFile());
    this.#lastSave = saved.catch(() => {});
    return saved;
  }

  /** As `persist`, but a file that holds everything already stays as it is. */
  async persistChanges(): Promise<void> {
    const live = this.#requireLive();
    if (live.stamp === this.#persistedStamp) stopEnforcingKeys(live);
    else await this.persist();
  }

  async #writeFile(): Promise<void> {
    const live = this.#requireLive();
    let stamp = '';
    await replaceFile(this.databasePath, (descriptor) => {
      stamp = live.stamp;
      live.withImage((image) => writeWhole(descriptor, image));
    });
    stopEnforcingKeys(live);
    if (live.stamp === stamp) live.withImage((image) => this.#keepImage(image));
    else this.#image = await readDatabaseFile(this.databasePath); // changed while the file was being synced
    this.#persistedStamp = stamp;
    this.#dropReadCopy();
  }

  #requireLive(): MemoryDatabase {
    if (this.recoveryRequired) {
      throw new Error('The previous restore did not finish safely. Reopen Recovery before continuing.');
    }
    if (!this.#live) throw new Error('The Lorewick database has not been initialized.');
    return this.#live;
  }

  #keepImage(image: Uint8Array): void {
    if (!this.#image || this.#image.buffer.length < image.length) {
      this.#image = null; // lets go of the old buffer before the new one is made
      this.#image = imageOf(image.length);
    }
    this.#image.buffer.set(image);
    this.#image.length = image.length;
  }

  #dropReadCopy(): void {
    this.#readCopy?.close();
    this.#readCopy = null;
  }

  /** Replaces the database in memory by what the file holds now. */
  async openFromFile(): Promise<void> {
    const { image, database } = await openDatabaseFile(this.databasePath);
    this.#live?.close();
    this.#live = database;
    this.#image = image;
    this.#persistedStamp = database.stamp;
    this.#dropReadCopy();
  }

  /** Starts with a database that has no file yet. */
  openEmpty(): void {
    this.#live?.close();
    this.#live = MemoryDatabase.empty();
    this.#image = null;
    this.#persistedStamp = null;
  }

  /** A database of its own with everything done so far, saved or not. Whoever takes it closes it. */
  copyDatabase(): MemoryDatabase {
    return MemoryDatabase.open(this.#requireLive().withImage((image) => Buffer.from(image)));
  }

  close(): void {
    if (this.writesArePending) throw new Error('Workspace writes are still pending.');
    this.#dropReadCopy();
    this.#live?.close();
    this.#live = null;
    this.#image = null;
    this.#persistedStamp = null;
  }

  async ensureWorkspaceFolders(): Promise<void> {
    for (const name of WORKSPACE_FOLDERS) await mkdir(join(this.workspacePath, name), { recursive: true });
  }

  getWorkspacePath(): string {
    return this.workspacePath;
  }
}

/** From the first save on: deleting a document that has revisions relies on it. */
const stopEnforcingKeys = (live: MemoryDatabase): void => live.run('PRAGMA foreign_keys = OFF');
