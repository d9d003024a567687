import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { DiskWork } from './diskWork';
import { fail, hash, LIMIT, safePath } from './format';
import { Names } from './names';

export interface ListedFile {
  bytes: number;
  sha256: string;
}

const LARGE = 2 ** 20;

/** Writes the files of a portable folder, and collects their sizes and hashes for the manifest. */
export class PortableFolder {
  readonly names = new Names();
  readonly files: Record<string, ListedFile> = {};
  readonly #root: string;
  readonly #made = new Set<string>();
  readonly #writing = new DiskWork();
  #total = 0;
  #count = 0;

  constructor(root: string) {
    this.#root = root;
  }

  isWritten(path: string): boolean {
    return Object.hasOwn(this.files, path);
  }

  async write(path: string, content: string | Uint8Array): Promise<void> {
    safePath(path);
    const bytes = typeof content === 'string' ? Buffer.from(content) : content;
    this.#total += bytes.length;
    this.#count += 1;
    if (this.isWritten(path) || this.#total > LIMIT.total || this.#count > LIMIT.files) fail();
    this.files[path] = { bytes: bytes.length, sha256: hash(bytes) };
    await this.#writing.start(() => this.#writeNew(path, bytes));
    if (bytes.length > LARGE) await this.#writing.finish(); // several large files at once could fill the memory
  }

  /** Waits until all files are written. Call this before the folder is moved or removed. */
  finish(): Promise<void> {
    return this.#writing.finish();
  }

  /** Writes the manifest, after all other files: it marks the folder as complete. */
  async complete(path: string, manifest: string): Promise<void> {
    await this.finish();
    await this.#writeNew(path, manifest);
  }

  async #writeNew(path: string, content: string | Uint8Array): Promise<void> {
    const target = join(this.#root, path);
    const folder = dirname(target);
    if (!this.#made.has(folder)) await mkdir(folder, { recursive: true });
    this.#made.add(folder);
    await writeFile(target, content, { flag: 'wx', flush: true });
  }
}
