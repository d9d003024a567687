import { constants, readdirSync, readlinkSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { entriesOf } from '../../safety/signals';
import { isSameStamp, type OwnFiles, type Stamp } from './ownFiles';

/** One file on its way into place. The lock of an install lists them all before the first is touched. */
export interface Change {
  target: string;
  /** In the names of the two files beside the target. */
  id: string;
  /** Of what the target is to hold. */
  stamp: Stamp;
  isReplacement: boolean;
}

const beside = ({ target, id }: Change, ending: string): string =>
  join(dirname(target), `.the-lorewick-${id}.${ending}`);

export const stagedPath = (change: Change): string => beside(change, 'tmp');

/** A second name of the file that is replaced. */
export const rollbackPath = (change: Change): string => beside(change, 'rollback');

/** Gives the target the file back that it had, or none. */
export async function putBack(files: OwnFiles, change: Change): Promise<void> {
  const { target, isReplacement } = change;
  await (isReplacement ? files.fs.rename(rollbackPath(change), target) : files.fs.unlink(target));
  await files.syncFolder(dirname(target));
}

/** What an install that was killed left behind would refuse every later one. Its lock tells what to put back. */
export async function undoKilledInstall(
  files: OwnFiles,
  lockPath: string,
  targets: readonly string[],
): Promise<void> {
  const { fs } = files;
  if (!(await files.checkFile(lockPath))) return;
  const lock = await fs.open(lockPath, constants.O_RDONLY | constants.O_NOFOLLOW);
  try {
    if (countHolders(lockPath) !== 1) return; // another one is at work
    const changes = readChanges(await lock.readFile('utf8'), targets);
    const arrived: Change[] = [];
    for (const change of changes) if (await hasArrived(files, change)) arrived.push(change);
    const isComplete = arrived.length === changes.length;
    for (const change of isComplete ? [] : arrived.reverse()) {
      // A file without its second name is still the old one, with the same content.
      if (!change.isReplacement || (await files.checkFile(rollbackPath(change))))
        await putBack(files, change);
    }
    for (const change of changes) {
      for (const path of [stagedPath(change), rollbackPath(change)]) await fs.unlink(path).catch(() => {}); // few are left
    }
    await fs.unlink(lockPath);
  } finally {
    await lock.close();
  }
}

const hasArrived = async (files: OwnFiles, { target, stamp }: Change): Promise<boolean> =>
  (await files.checkFile(target)) !== null && isSameStamp(await files.fingerprint(target), stamp);

/** How many times the file is open; a running install keeps its lock open. */
function countHolders(path: string): number {
  const processes = readdirSync('/proc').filter((name) => /^\d+$/.test(name));
  return processes.flatMap(openFiles).filter((file) => file === path).length;
}

/** None for processes of others, which cannot hold a file of ours. */
function openFiles(process: string): string[] {
  const folder = `/proc/${process}/fd`;
  return entriesOf(folder).map((descriptor) => {
    try {
      return readlinkSync(`${folder}/${descriptor}`);
    } catch {
      return ''; // closed since
    }
  });
}

/** A list that was cut short is from before the first change. */
function readChanges(text: string, targets: readonly string[]): Change[] {
  try {
    const changes: Change[] = JSON.parse(text);
    return changes.every(({ target, id }) => targets.includes(target) && /^[\da-f-]{36}$/.test(id))
      ? changes
      : [];
  } catch {
    return [];
  }
}
