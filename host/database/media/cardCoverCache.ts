import { stat } from 'node:fs/promises';
import type { CoverImage } from '../../../shared/records';
import { followLinks } from '../registry/workspacePaths';
import { readBookCoverImage } from './images';

/** The real path of a file, and a stamp that changes with its content. */
interface FileIdentity {
  path: string;
  stamp: string;
}

interface CacheOptions {
  load?: (path: string) => Promise<CoverImage>;
  identify?: (path: string) => Promise<FileIdentity>;
  byteBudget?: number;
  entryBudget?: number;
}

const BOOK_CARD_COVER_BOUNDS = { width: 480, height: 660 };
const MOST_LOADS_AT_ONCE = 3;

/** An LRU cache of cover thumbnails, for pages with many books. */
export class BookCardCoverCache {
  readonly #options: Required<CacheOptions>;
  /** The cached thumbnails, the least recently used first. */
  readonly #entries = new Map<string, { cover: CoverImage; bytes: number }>();
  readonly #loads = new Map<string, Promise<CoverImage | null>>();
  readonly #waiting: (() => void)[] = [];
  #bytes = 0;
  #running = 0;
  /** Incremented by `clear`: a load that began before returns null. */
  #epoch = 0;

  constructor(options: CacheOptions = {}) {
    this.#options = {
      load: loadCardCover,
      identify: identifyFile,
      byteBudget: 12 * 2 ** 20,
      entryBudget: 96,
      ...options,
    };
  }

  /** Returns the thumbnail of a cover, or null if there is none. Never throws. */
  async read(databasePath: string, sourcePath: string): Promise<CoverImage | null> {
    const epoch = this.#epoch;
    const file = await this.#options.identify(sourcePath).catch(() => null);
    if (!file || epoch !== this.#epoch) return null;
    const prefix = `${JSON.stringify([databasePath, file.path])}:`;
    const key = prefix + file.stamp;
    this.#dropOlder(prefix, key);
    const cached = this.#entries.get(key);
    if (cached) {
      this.#entries.delete(key);
      this.#entries.set(key, cached);
      return cached.cover;
    }
    return this.#loads.get(key) ?? this.#start(key, sourcePath, file);
  }

  clear(): void {
    this.#epoch++;
    this.#entries.clear();
    this.#loads.clear();
    this.#bytes = 0;
  }

  async #start(key: string, sourcePath: string, file: FileIdentity): Promise<CoverImage | null> {
    const epoch = this.#epoch;
    const load = this.#runLimited(async () => {
      if (epoch !== this.#epoch) return null;
      const cover = await this.#options.load(file.path);
      const { path, stamp } = await this.#options.identify(sourcePath);
      const isCurrent = epoch === this.#epoch && path === file.path && stamp === file.stamp;
      if (!isCurrent) return null;
      this.#keep(key, cover);
      return cover;
    }).catch(() => null);
    this.#loads.set(key, load);
    const cover = await load;
    if (this.#loads.get(key) === load) this.#loads.delete(key);
    return cover;
  }

  /** Runs loads in the order of their requests, and only a few at a time, because decoding images is slow. */
  async #runLimited<T>(load: () => Promise<T>): Promise<T> {
    if (this.#running < MOST_LOADS_AT_ONCE) this.#running++;
    else await new Promise<void>((resolve) => this.#waiting.push(resolve));
    try {
      return await load();
    } finally {
      const next = this.#waiting.shift();
      if (next) next();
      else this.#running--;
    }
  }

  #keep(key: string, cover: CoverImage): void {
    const { byteBudget, entryBudget } = this.#options;
    const bytes = Buffer.byteLength(cover.src);
    if (bytes > byteBudget) return;
    this.#entries.set(key, { cover, bytes });
    this.#bytes += bytes;
    for (const oldest of this.#entries.keys()) {
      if (this.#bytes <= byteBudget && this.#entries.size <= entryBudget) return;
      this.#drop(oldest);
    }
  }

  /** Removes the thumbnails of earlier versions of a file. */
  #dropOlder(prefix: string, current: string): void {
    for (const key of this.#entries.keys()) if (key !== current && key.startsWith(prefix)) this.#drop(key);
  }

  #drop(key: string): void {
    this.#bytes -= this.#entries.get(key)?.bytes ?? 0;
    this.#entries.delete(key);
  }
}

async function identifyFile(sourcePath: string): Promise<FileIdentity> {
  const path = await followLinks(sourcePath);
  const file = await stat(path, { bigint: true });
  if (!file.isFile()) throw new Error('Cover source is not a file.');
  return { path, stamp: [file.dev, file.ino, file.size, file.mtimeNs, file.ctimeNs].join(':') };
}

async function loadCardCover(path: string): Promise<CoverImage> {
  const { preview, width, height } = await readBookCoverImage(path, BOOK_CARD_COVER_BOUNDS);
  return { src: preview, width, height };
}
