import { open, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { getEnvironmentData, setEnvironmentData } from 'node:worker_threads';

/** For whatever comes from outside: a pipe in the place of a file would be waited for until the program is ended. */
export async function requireRegularFile(path: string): Promise<void> {
  if (!(await stat(path)).isFile()) throw new Error(`"${basename(path)}" is not a file.`);
}

export async function readRegularFile(path: string): Promise<Buffer> {
  await requireRegularFile(path);
  const file = await open(path, 'r'); // another program may put a longer one in its place
  try {
    const { size } = await file.stat();
    const content = await file.readFile();
    // Of a small file that the disk can't read to its end, `readFile` gives the beginning as if it were all.
    if (content.length < size) throw new Error(`"${basename(path)}" can't be read to its end.`);
    return content;
  } finally {
    await file.close();
  }
}

const codeOf = (error: unknown): string => String((error as NodeJS.ErrnoException).code);

/** Whether a disk could not read what is there. */
export const isRefused = (error: unknown): boolean => codeOf(error) === 'EIO';

/** Whether it belongs to another user of the computer. */
export const isForbidden = (error: unknown): boolean => ['EACCES', 'EPERM'].includes(codeOf(error));

/** As `readWhatIsLeft`. Null for a file that belongs to another user of the computer. */
export const readIfAllowed = (path: string): Promise<{ content: Buffer; isAll: boolean } | null> =>
  readWhatIsLeft(path).catch((error) => {
    if (isForbidden(error)) return null;
    throw error;
  });

const BLOCK = 4096;

/** Some disks think for ten seconds about each block that they then refuse. After so long nothing more is asked of one. */
const PATIENCE_MS = 120_000;

/** All that a disk still reads of a file, with zeros in the place of each block that it refuses. */
export async function readWhatIsLeft(path: string): Promise<{ content: Buffer; isAll: boolean }> {
  await requireRegularFile(path);
  const file = await open(path, 'r');
  try {
    const { dev, ino, size, mtimeMs } = await file.stat();
    const content = Buffer.alloc(size);
    let patience = PATIENCE_MS;
    const read = async (start: number, end: number): Promise<boolean> => {
      const began = performance.now();
      try {
        for (let at = start; at < end; ) {
          const { bytesRead } = await file.read(content, at, end - at, at);
          if (bytesRead === 0) break; // it has become shorter
          at += bytesRead;
        }
        return true;
      } catch (error) {
        if (!isRefused(error)) throw error;
        patience -= performance.now() - began;
        return false;
      }
    };

    // A start reads its library several times. Threads that are started later know this too.
    const name = `blocks refused of ${[dev, ino, size, mtimeMs]}`;
    const refused = (getEnvironmentData(name) ?? new Set()) as Set<number>;
    if (!refused.size && (await read(0, size))) return { content, isAll: true };
    const readBlock = async (block: number): Promise<boolean> => {
      const isAsked = !refused.has(block) && patience > 0;
      if (isAsked && (await read(block * BLOCK, Math.min((block + 1) * BLOCK, size)))) return true;
      refused.add(block);
      return false;
    };
    // What is refused mostly lies together: reading towards it from both sides asks for little of it.
    const ranges: [start: number, end: number][] = [[0, Math.ceil(size / BLOCK)]];
    for (let [start, end] of ranges) {
      while (start < end && (await readBlock(start))) start++;
      start++;
      while (start < end && (await readBlock(end - 1))) end--;
      end--;
      const middle = Math.floor((start + end) / 2);
      if (start < end) ranges.push([start, middle], [middle, end]);
    }
    if (refused.size) setEnvironmentData(name, refused);
    return { content, isAll: !refused.size };
  } finally {
    await file.close();
  }
}
