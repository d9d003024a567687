import { randomUUID } from 'node:crypto';
import { renameSync, writeSync } from 'node:fs';
import { open, readdir, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/** Only the beginning of a long name: a name that just fits would not fit with more around it. */
const temporaryPrefix = (outputPath: string): string => `.${basename(outputPath).slice(0, 40)}.`;

/** A file beside another that is needed only while that one is replaced. What a crash leaves of it goes: see below. */
export const temporaryBeside = (outputPath: string, id: string): string =>
  join(dirname(outputPath), `${temporaryPrefix(outputPath)}${id}.tmp`);

/** Replaces a file in one step: at every moment, a power cut included, it holds the old content or the new. */
export async function writeFileAtomically(
  outputPath: string,
  data: string | Uint8Array,
  encoding: BufferEncoding = 'utf8',
): Promise<void> {
  const bytes = typeof data === 'string' ? Buffer.from(data, encoding) : data;
  await replaceFile(outputPath, (descriptor) => writeWhole(descriptor, bytes));
}

/** For the author alone. */
const PRIVATE = 0o600;

/**
 * As `writeFileAtomically`, with content that `write` puts into the open file before it returns. Who may read the file
 * stays as it was. `putInPlace` moves the finished file to where it belongs.
 */
export async function replaceFile(
  outputPath: string,
  write: (descriptor: number) => void,
  putInPlace: (prepared: string, outputPath: string) => Promise<void> = renamePatiently,
): Promise<void> {
  const temporaryPath = temporaryBeside(outputPath, randomUUID());
  try {
    const file = await open(temporaryPath, 'wx', PRIVATE);
    try {
      const rights = ((await stat(outputPath).catch(() => null))?.mode ?? PRIVATE) & 0o777;
      // Some disks know no such rights.
      if (rights !== PRIVATE) await file.chmod(rights).catch(() => {});
      write(file.fd);
      await file.sync(); // otherwise the renamed file may be empty after a power cut
    } finally {
      await file.close();
    }
    await putInPlace(temporaryPath, outputPath);
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => {});
    throw error;
  }
  await syncFolder(dirname(outputPath));
}

export function writeWhole(descriptor: number, bytes: Uint8Array): void {
  for (let done = 0; done < bytes.length; ) done += writeSync(descriptor, bytes, done);
}

const PAUSE_MS = 50;

/** Windows renames nothing that a virus scanner, the search index or a sync program is reading. */
function isHeldByAnother(error: unknown): boolean {
  const { code = '' } = error as NodeJS.ErrnoException;
  return process.platform === 'win32' && ['EPERM', 'EACCES', 'EBUSY'].includes(code);
}

/** Moves a file or a folder once no other program reads it; gives up after ten seconds. */
export async function renamePatiently(from: string, to: string): Promise<void> {
  const deadline = Date.now() + 10_000;
  for (;;) {
    try {
      return await rename(from, to);
    } catch (error) {
      if (!isHeldByAnother(error) || Date.now() > deadline) throw error;
      await wait(PAUSE_MS);
    }
  }
}

/** Removes a file or a folder, if there is one, as patiently. */
export const removePatiently = (path: string): Promise<void> =>
  rm(path, { recursive: true, force: true, maxRetries: 13, retryDelay: 100 }); // each pause is 0.1 s longer

/** As `renamePatiently`, but everything else stands still meanwhile: one second must do. */
export function renamePatientlySync(from: string, to: string): void {
  const deadline = Date.now() + 1000;
  for (;;) {
    try {
      renameSync(from, to);
      return;
    } catch (error) {
      if (!isHeldByAnother(error) || Date.now() > deadline) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
    }
  }
}

/** The new file already stands, so a failure here is none of the caller's. */
export async function syncFolder(path: string): Promise<void> {
  if (process.platform === 'win32') return; // folders cannot be synced there
  try {
    const folder = await open(path, 'r');
    await folder.sync().finally(() => folder.close());
  } catch {}
}

/** Removes what a crash in the middle of writing `outputPath` left beside it. `spared` is still at work. */
export async function removeLeftOverTemporaryFiles(outputPath: string, spared?: string): Promise<void> {
  const folder = dirname(outputPath);
  const prefix = temporaryPrefix(outputPath);
  for (const name of await readdir(folder).catch(() => [])) {
    const id = name.startsWith(prefix) && name.endsWith('.tmp') && name.slice(prefix.length, -4);
    if (id && /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(id) && join(folder, name) !== spared) {
      await rm(join(folder, name), { recursive: true, force: true }).catch(() => {});
    }
  }
}
