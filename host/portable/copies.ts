import { realpathSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, isAbsolute, join, relative, sep } from 'node:path';
import type { PortableExportStage } from '../../shared/portableFailures';
import { findInWorkspace, findPicture } from '../database/media/pictureFile';
import { filePathOf, IMPORT_EXTENSIONS } from '../safety/bundleDatabase';
import { isSystemFile } from '../safety/bundleRules';
import { isUnreadable } from '../safety/files';
import { systemCodeOf } from './errors';
import type { PortableFolder } from './folder';
import { fail, hash, LIMIT, type PortableRow, safePath } from './format';
import { splitFileName } from './names';
import { readInside } from './safeRead';
import { missingFileNotice, missingSourceNotice } from './texts';

type Bucket = 'Media' | 'Attachments';

/** A picture or attachment that was copied into the portable folder, or is missing there. */
export interface Asset {
  file: string;
  originalName: string;
  missing?: true;
  notice?: string;
  /** Set if this is the missing file from which a document was imported. */
  kind?: 'source';
}

/** Which kind of missing file prevents an import of the exported folder; undefined if no file is missing. */
export function incompleteness(assets: readonly Asset[]): 'missing-originals' | 'missing-media' | undefined {
  if (assets.some(({ kind }) => kind === 'source')) return 'missing-originals';
  return assets.some(({ missing }) => missing) ? 'missing-media' : undefined;
}

/** The extension of the original file that the workspace keeps of an imported article. */
export const portableArticleSourceExtension = (row: PortableRow): string | undefined =>
  row.type === 'article' && row.source_path ? IMPORT_EXTENSIONS[String(row.source_type)] : undefined;

const NOTICE = '.missing.md';
const DEEPEST = 12;

const isLost = (error: unknown): boolean => systemCodeOf(error) === 'ENOENT' || isUnreadable(error);

const missingSource = (message: string): Error => Object.assign(new Error(message), { code: 'ENOENT' });

/** Copies the pictures and attachments of a workspace into a portable folder, each of them once. */
export class FileCopies {
  readonly assets: Asset[] = [];
  /** The notices for files that could not be copied, by the path that the copy would have. */
  readonly missing = new Map<string, string>();
  readonly warnings: string[] = [];
  readonly sourceWarnings: string[] = [];
  readonly #folder: PortableFolder;
  /** The workspace's path as records contain it, perhaps with symbolic links. */
  readonly #workspace: string;
  readonly #realWorkspace: string;
  readonly #progress: { stage: PortableExportStage };
  readonly #copies = new Map<string, string>();
  readonly #lostSources = new Map<string, string>();

  constructor(folder: PortableFolder, workspace: string, progress: { stage: PortableExportStage }) {
    this.#folder = folder;
    this.#workspace = workspace;
    this.#realWorkspace = realpathSync(workspace);
    this.#progress = progress;
  }

  async #during<T>(bucket: Bucket, work: () => Promise<T>): Promise<T> {
    const { stage } = this.#progress;
    this.#progress.stage = bucket === 'Media' ? 'media' : 'attachments';
    const result = await work(); // if this fails, `stage` stays as it is: the error message names the stage
    this.#progress.stage = stage;
    return result;
  }

  /** Copies the files in a folder of the workspace, whether records refer to them or not. */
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
      // Leaves out files such as `.DS_Store`: the system changes their copies too, so the checksums would be wrong.
      else if (!isSystemFile(entry.name)) await this.#copy(path, bucket);
    }
  }

  /** Copies a file of the workspace once, or writes a notice if a picture can't be read. Returns the copy's path. */
  async #copy(path: string, bucket: Bucket): Promise<string> {
    const known = this.#copies.get(path);
    if (known) return known;
    const originalName = basename(path);
    const file = this.#allocate(originalName, bucket);
    const steps = relative(this.#realWorkspace, path).split(sep);
    const content = await readInside(this.#realWorkspace, steps, LIMIT.file).catch((error) => {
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
    // Leaves space for the longer name of a notice, in case the file is missing.
    return this.#folder.names.allocate(bucket, title, { suffix, reserve: NOTICE.length });
  }

  async #markMissing(file: string, originalName: string): Promise<void> {
    const notice = file + NOTICE;
    await this.#folder.write(notice, missingFileNotice(originalName));
    this.assets.push({ file, originalName, missing: true, notice });
    this.missing.set(file, notice);
    this.warnings.push(`Unavailable original file: ${originalName}`);
  }

  /**
   * Copies a picture that a text or record refers to. If it is missing, on the web or outside the workspace, a notice
   * is written instead. Returns the copy's path.
   */
  copyPicture(source: string): Promise<string> {
    return this.#during('Media', async () => {
      const path = filePathOf(source);
      const isFile = isAbsolute(path);
      const own = isFile && findInWorkspace(this.#workspace, path);
      // `copyWorkspaceFolder` has already copied what is in the workspace's own folders.
      if (own && (this.#copies.has(own) || findPicture(this.#workspace, own)))
        return this.#copy(own, 'Media');
      const known = this.#copies.get(path);
      if (known) return known;
      const originalName = isFile ? basename(path) : path;
      const name = isFile
        ? originalName
        : path
            .replace(/[?#].*$/s, '')
            .split('/')
            .pop();
      const file = this.#allocate(name || 'picture', 'Media');
      await this.#markMissing(file, originalName);
      this.#copies.set(path, file);
      return file;
    });
  }

  /** Writes a picture, which a text contains as a data URL, to a file of its own. Returns the file's path. */
  async embedPicture(bytes: Buffer, extension: string): Promise<string> {
    const originalName = `Embedded-${hash(bytes).slice(0, 16)}.${extension}`;
    const file = `Media/${originalName}`;
    if (!this.#folder.isWritten(file)) {
      await this.#folder.write(file, bytes);
      this.assets.push({ file, originalName });
    }
    return file;
  }

  /** Copies the file that a document was imported from. If it isn't in the workspace, it counts as missing. */
  copySource(row: PortableRow, hasWriting: boolean): Promise<string> {
    return this.#during('Attachments', async () => {
      const source = String(row.source_path);
      const extension = portableArticleSourceExtension(row);
      const name = `imports/${row.id}${extension}`;
      if (extension) safePath(name);
      const kept = extension ? join(this.#workspace, name) : filePathOf(source);
      for (const candidate of [kept, source]) {
        const path = isAbsolute(candidate) && findInWorkspace(this.#workspace, candidate);
        if (path && !this.missing.has(this.#copies.get(path) ?? '')) return this.#copy(path, 'Attachments');
      }
      if (extension && !hasWriting) throw missingSource('Imported Article content unavailable');
      const file = this.#lostSources.get(kept) ?? (await this.#markSourceMissing(kept, basename(source)));
      this.#lostSources.set(kept, file);
      return file;
    });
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
