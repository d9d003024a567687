import { mkdir, rmdir } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { renamePatiently, replaceFile, temporaryBeside } from './atomicFile';
import { dropUnfinishedChanges, fileVersion } from './databaseFile';

/** Has the last look at the file that is about to be replaced, and keeps what must not get lost. */
type KeepOld = () => Promise<unknown>;

/** Replaces a library's file by what `write` puts into the new one. Answers the new file's version. */
export async function replaceLibrary(
  path: string,
  write: (descriptor: number) => void,
  keepOld: KeepOld,
): Promise<string> {
  let version = '';
  await replaceFile(path, write, async (prepared) => {
    version = await putInPlace(prepared, path, keepOld);
  });
  return version;
}

/** Moves a finished file into the place of a library's. Answers its version. */
export async function putInPlace(prepared: string, path: string, keepOld: KeepOld): Promise<string> {
  const release = await takeTurn(path);
  try {
    await keepOld();
    // Asked for later, it could be that of a file which somebody else has put there since.
    const version = await fileVersion(prepared);
    await renamePatiently(prepared, path);
    await dropUnfinishedChanges(path);
    return version;
  } finally {
    await release();
  }
}

const LONGEST_TURN_MS = 10_000;

/**
 * Two computers that save into one folder take turns from the last look at the old file to the new one in its place:
 * what the other one puts there meanwhile would be in no file. A turn that a crash has left open ends by itself, on this
 * computer with the next opening.
 */
async function takeTurn(path: string): Promise<() => Promise<void>> {
  // A folder is made and removed in one step each: every save waits for both.
  const sign = temporaryBeside(path, '00000000-0000-0000-0000-000000000000');
  const end = () => rmdir(sign).catch(() => {});
  const deadline = performance.now() + LONGEST_TURN_MS;
  for (;;) {
    try {
      await mkdir(sign);
      return end;
    } catch (error) {
      // Where no sign can be made, the file itself may still find its way.
      const isTaken = (error as NodeJS.ErrnoException).code === 'EEXIST';
      if (!isTaken || performance.now() > deadline) return end;
    }
    await wait(20);
  }
}
