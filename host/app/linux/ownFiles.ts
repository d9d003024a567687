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

/** The size and hash of a file's content, to recognize it later. */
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

/** Null when there is nothing at this path. Of a symbolic link it is the link's own status. */
export const statusOf = (fs: FileSystem, path: string): Promise<Stats | null> =>
  fs.lstat(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null;
    throw error;
  });

/** Reads files, and checks that they and their folders belong to the user and that no other user can change them. */
export class OwnFiles {
  constructor(
    readonly fs: FileSystem,
    private readonly uid: number,
    private readonly home = '/',
  ) {}

  /** A group with the user's own number normally has no other members, and Ubuntu lets it write to the user's files. */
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
   * Checks every folder of a path. The first ones may belong to anybody, but from the user's first folder on, only the
   * user may write. The home folder itself may be reached through a symbolic link; below it none is allowed.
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

  /** Returns the first bytes of a file, fewer if it is shorter. */
  async readStart(path: string, length: number): Promise<Buffer> {
    const file = await this.fs.open(path, constants.O_RDONLY | constants.O_NOFOLLOW);
    try {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, 0);
      return buffer.subarray(0, bytesRead);
    } finally {
      await file.close();
    }
  }

  /** Syncs a folder, so that a rename in it survives a power failure. */
  async syncFolder(path: string): Promise<void> {
    const folder = await this.fs.open(path, constants.O_RDONLY | constants.O_DIRECTORY);
    try {
      await folder.sync();
    } finally {
      await folder.close();
    }
  }
}
