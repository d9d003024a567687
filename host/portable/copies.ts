import { readdir, realpath } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, normalize, relative, sep } from 'node:path';
import type { PortableExportStage } from '../../shared/portableFailures';
import { filePathOf, IMPORT_EXTENSIONS } from '../safety/bundleDatabase';
import { systemCodeOf } from './errors';
import type { PortableFolder } from './folder';
import { contained, fail, hash, LIMIT, type PortableRow, safePath } from './format';
import { splitFileName } from './names';
import { readInside } from './safeRead';
import { missingFileNotice, missingSourceNotice } from './texts';

type Bucket = 'Media' | 'Attachments';

/** A file that was copied into the folder, or that should have been. */
export interface Asset {
  file: string;
  originalName: string;
  missing?: true;
  notice?: string;
  /** The copy that the workspace keeps of an imported article. */
  kind?: 'source';
}

/** Why a folder cannot be imported again; undefined when it holds everything. */
export function incompleteness(assets: readonly Asset[]): 'missing-originals' | 'missing-media' | undefined {
  if (assets.some(({ kind }) => kind === 'source')) return 'missing-originals';
  return assets.some(({ missing }) => missing) ? 'missing-media' : undefined;
}

/** For an article that came from a file: the extension of the copy that the workspace keeps. */
export const portableArticleSourceExtension = (row: PortableRow): string | undefined =>
  row.type === 'article' && row.source_path ? IMPORT_EXTENSIONS[String(row.source_type)] : undefined;

const NOTICE = '.missing.md';
const DEEPEST = 12;
/** What systems put into folders by themselves. They would change it in the copy too, which would end its use. */
const SYSTEM_FILES = ['.DS_Store', 'Thumbs.db', 'desktop.ini'];

const isLost = (error: unknown): boolean => ['ENOENT', 'EACCES', 'EPERM'].includes(systemCodeOf(error) ?? '');

const missingSource = (message: string): Error => Object.assign(new Error(message), { code: 'ENOENT' });

/** Brings the pictures and attachments of a workspace into a folder, each of them once. */
export class FileCopies {
  readonly assets: Asset[] = [];
  /** The notices that stand in for what could not be read. */
  readonly missing = new Map<string, string>();
  readonly warnings: string[] = [];
  readonly sourceWarnings: string[] = [];
  readonly #folder: PortableFolder;
  readonly #workspace: string;
  readonly #realWorkspace: string;
  readonly #progress: { stage: PortableExportStage };
  readonly #copies = new Map<string, string>();
  readonly #lostSources = new Map<string, string>();

  constructor(
    folder: PortableFolder,
    workspace: { path: string; realPath: string },
    progress: { stage: PortableExportStage },
  ) {
    this.#folder = folder;
    this.#workspace = workspace.path;
    this.#realWorkspace = workspace.realPath;
    this.#progress = progress;
  }

  async #during<T>(bucket: Bucket, work: () => Promise<T>): Promise<T> {
    const { stage } = this.#progress;
    this.#progress.stage = bucket === 'Media' ? 'media' : 'attachments';
    const result = await work(); // after a failure the stage stays, to be told
    this.#progress.stage = stage;
    return result;
  }

  /** Copies everything in a folder of the workspace, whether a record names it or not. */
  async copyWorkspaceFolder(name: string, bucket: Bucket): Promise<void> {
    await this.#during(bucket, () => this.#walk(join(this.#realWorkspace, name), bucket, 0));
  }

  async #walk(folder: string, bucket: Bucket, depth: number): Promise<void> {
    if (depth > DEEPEST) fail();
    const entries = await readdir(folder, { withFileTypes: true }).catch((error) => {
      if (depth === 0 && systemCodeOf(error) === 'ENOENT') return [];
      throw error;
    });
    for (const entry of entries) {
      const path = join(folder, entry.name);
      if (entry.isDirectory()) await this.#walk(path, bucket, depth + 1);
      else if (!entry.isFile()) fail();
      else if (!SYSTEM_FILES.includes(entry.name)) await this.copy(path, bucket);
    }
  }

  /** Answers the path of the copy; for a picture that cannot be read, the path that it would have had. */
  copy(source: string, bucket: Bucket): Promise<string> {
    return this.#during(bucket, () => this.#copy(source, bucket));
  }

  async #copy(source: string, bucket: Bucket): Promise<string> {
    const path = this.#locate(source);
    const known = this.#copies.get(path);
    if (known && bucket === 'Attachments' && this.missing.has(known))
      throw missingSource('Source attachment unavailable');
    if (known) return known;
    const originalName = basename(path);
    const file = this.#allocate(originalName, bucket);
    const content = await this.#read(path).catch((error) => {
      if (bucket === 'Media' && isLost(error)) return null;
      this.#folder.names.release(file);
      throw error;
    });
    if (content) {
      await this.#folder.write(file, content);
      this.assets.push({ file, originalName });
    } else await this.#markMissing(file, originalName);
    this.#copies.set(path, file);
    return file;
  }

  #allocate(name: string, bucket: Bucket): string {
    const { title, suffix } = splitFileName(name);
    // Room for the notice, should the file turn out to be gone.
    return this.#folder.names.allocate(bucket, title, { suffix, reserve: NOTICE.length });
  }

  /** The real place of a file that the workspace names. */
  #locate(source: string): string {
    const path = filePathOf(source);
    if (!isAbsolute(path) || path.split(/[\\/]/).includes('..')) throw new Error('Unsafe source path');
    const plain = normalize(path);
    return contained(this.#workspace, plain)
      ? join(this.#realWorkspace, relative(this.#workspace, plain))
      : plain;
  }

  async #read(path: string): Promise<Buffer> {
    const isOwned = contained(this.#realWorkspace, path);
    return isOwned
      ? readInside(this.#realWorkspace, relative(this.#realWorkspace, path).split(sep), LIMIT.file)
      : readInside(await realpath(dirname(path)), [basename(path)], LIMIT.file);
  }

  async #markMissing(file: string, originalName: string): Promise<void> {
    const notice = file + NOTICE;
    await this.#folder.write(notice, missingFileNotice(originalName));
    this.assets.push({ file, originalName, missing: true, notice });
    this.missing.set(file, notice);
    this.warnings.push(`Unavailable original file: ${originalName}`);
  }

  /** A picture in a text. One that lies on the web or in no known place stays away, like one that was lost. */
  async copyPicture(source: string): Promise<string> {
    if (isAbsolute(filePathOf(source))) return this.copy(source, 'Media');
    const known = this.#copies.get(source);
    if (known) return known;
    const name =
      source
        .replace(/[?#].*$/s, '')
        .split('/')
        .pop() || 'picture';
    const file = this.#allocate(name, 'Media');
    await this.#markMissing(file, source);
    this.#copies.set(source, file);
    return file;
  }

  /** A picture that a text holds in itself. */
  async embedPicture(bytes: Buffer, extension: string): Promise<string> {
    const originalName = `Embedded-${hash(bytes).slice(0, 16)}.${extension}`;
    const file = `Media/${originalName}`;
    if (!this.#folder.isWritten(file)) {
      await this.#folder.write(file, bytes);
      this.assets.push({ file, originalName });
    }
    return file;
  }

  /** The file that a document came from. */
  copySource(row: PortableRow, hasWriting: boolean): Promise<string> {
    return this.#during('Attachments', async () => {
      const source = String(row.source_path);
      const extension = portableArticleSourceExtension(row);
      if (!extension) return this.#copy(source, 'Attachments');
      const name = `imports/${row.id}${extension}`;
      safePath(name);
      const owned = join(this.#realWorkspace, name);
      const others = isAbsolute(source) && this.#isOwned(source) ? [source] : [];
      for (const candidate of [owned, ...others]) {
        try {
          return await this.#copy(candidate, 'Attachments');
        } catch (error) {
          if (systemCodeOf(error) !== 'ENOENT') throw error;
        }
      }
      if (!hasWriting) throw missingSource('Imported Article content unavailable');
      const file = this.#lostSources.get(owned) ?? (await this.#markSourceMissing(owned, basename(source)));
      this.#lostSources.set(owned, file);
      return file;
    });
  }

  #isOwned(path: string): boolean {
    return contained(this.#workspace, path) || contained(this.#realWorkspace, path);
  }

  async #markSourceMissing(owned: string, originalName: string): Promise<string> {
    const file = this.#allocate(basename(owned), 'Attachments');
    const notice = file + NOTICE;
    await this.#folder.write(notice, missingSourceNotice(originalName));
    this.assets.push({ file, originalName, missing: true, notice, kind: 'source' });
    this.missing.set(file, notice);
    const warning = `Missing workspace import copy: ${originalName}. Stored Article writing is preserved; workspace-owned import bytes are absent.`;
    if (!this.sourceWarnings.includes(warning)) {
      this.sourceWarnings.push(warning);
      this.warnings.push(warning);
    }
    return file;
  }
}
