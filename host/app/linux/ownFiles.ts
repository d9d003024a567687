import { createHash } from 'node:crypto';
import { constants, type Stats } from 'node:fs';
import type * as promises from 'node:fs/promises';
import { join, relative, resolve } from 'node:path';
import { unsafe } from './installError';

export type FileSystem = Pick<
  typeof promises,
  | 'lstat'
  | 'open'
  | 'readFile'
  | 'writeFile'
  | 'copyFile'
  | 'link'
  | 'rename'
  | 'unlink'
  | 'mkdir'
  | 'readdir'
  | 'realpath'
>;

/** What a file held, to know it again. */
export interface Stamp {
  bytes: number;
  sha256: string;
}

export const stampOf = (content: string | Uint8Array): Stamp => ({
  bytes: Buffer.byteLength(content),
  sha256: createHash('sha256').update(content).digest('hex'),
});

export const isSameStamp = (left: Stamp, right: Stamp): boolean =>
  left.bytes === right.bytes && left.sha256 === right.sha256;

export const SMALL_FILE_BYTES = 65536;
const CHUNK_BYTES = 1024 * 1024;

/** Null when there is nothing at this path. A symbolic link is never followed. */
export const statusOf = (fs: FileSystem, path: string): Promise<Stats | null> =>
  fs.lstat(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null;
    throw error;
  });

/** Reads and creates only where nobody but this user could have put anything. */
export class OwnFiles {
  constructor(
    readonly fs: FileSystem,
    private readonly uid: number,
    private readonly home = '/',
  ) {}

  /** The group with the user's own number has no other members: on Ubuntu it may write all that is the user's. */
  private isWritableByOthers({ mode, gid }: Stats): boolean {
    return (mode & (gid === this.uid ? 0o002 : 0o022)) !== 0;
  }

  async checkFile(path: string): Promise<Stats | null> {
    const status = await statusOf(this.fs, path);
    if (!status) return null;
    if (!status.isFile()) throw unsafe('FILE_TYPE_UNSAFE');
    if (status.uid !== this.uid) throw unsafe('FILE_OWNER_MISMATCH');
    if (this.isWritableByOthers(status)) throw unsafe('FILE_PERMISSIONS_UNSAFE');
    return status;
  }

  async readSmallText(path: string): Promise<string | null> {
    const status = await this.checkFile(path);
    if (!status) return null;
    if (status.size > SMALL_FILE_BYTES) throw unsafe('FILE_TOO_LARGE');
    return this.fs.readFile(path, 'utf8');
  }

  /**
   * Folders above the user's own may belong to anybody; from the first of the user's on, all are the user's alone. A link
   * may lead to the home, as the administrator laid it, and none may stand within it.
   */
  async checkFolder(path: string, { create = false } = {}): Promise<void> {
    let current = '/';
    let isOwned = false;
    const inHome = relative(this.home, path);
    const real = inHome.startsWith('..') ? resolve(path) : join(await this.fs.realpath(this.home), inHome);
    for (const name of real.split('/').filter(Boolean)) {
      current = join(current, name);
      let status = await statusOf(this.fs, current);
      if (!status) {
        if (!isOwned) throw unsafe('DIRECTORY_NOT_OWNED');
        if (!create) return;
        await this.fs.mkdir(current, { mode: 0o700 });
        status = await statusOf(this.fs, current);
      }
      if (!status?.isDirectory()) throw unsafe('DIRECTORY_TYPE_UNSAFE');
      isOwned ||= status.uid === this.uid;
      if (isOwned && status.uid !== this.uid) throw unsafe('DIRECTORY_OWNER_MISMATCH');
      if (isOwned && this.isWritableByOthers(status)) throw unsafe('DIRECTORY_PERMISSIONS_UNSAFE');
    }
    if (!isOwned) throw unsafe('DIRECTORY_NOT_OWNED');
  }

  async fingerprint(path: string): Promise<Stamp> {
    const file = await this.fs.open(path, constants.O_RDONLY | constants.O_NOFOLLOW);
    try {
      const before = await file.stat();
      if (!before.isFile()) throw unsafe('FILE_TYPE_UNSAFE');
      const hash = createHash('sha256');
      const chunk = Buffer.allocUnsafe(CHUNK_BYTES);
      let bytes = 0;
      for (;;) {
        const { bytesRead } = await file.read(chunk, 0, CHUNK_BYTES, bytes);
        if (bytesRead === 0) break;
        hash.update(chunk.subarray(0, bytesRead));
        bytes += bytesRead;
      }
      const after = await file.stat();
      const isUnchanged =
        before.size === after.size && before.mtimeMs === after.mtimeMs && before.ino === after.ino;
      if (bytes !== after.size || !isUnchanged) throw unsafe('FILE_CHANGED_DURING_READ');
      return { bytes, sha256: hash.digest('hex') };
    } finally {
      await file.close();
    }
  }

  /** The beginning of a file, shorter when the file is. */
  async readStart(path: string, length: number): Promise<Buffer> {
    const file = await this.fs.open(path, constants.O_RDONLY | constants.O_NOFOLLOW);
    try {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, 0);
      return buffer.subarray(0, bytesRead);
    } finally {
      await file.close();
    }
  }

  /** After this a rename in the folder outlasts a power cut. */
  async syncFolder(path: string): Promise<void> {
    const folder = await this.fs.open(path, constants.O_RDONLY | constants.O_DIRECTORY);
    try {
      await folder.sync();
    } finally {
      await folder.close();
    }
  }
}
