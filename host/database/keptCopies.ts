import { link, mkdir, rm, stat } from 'node:fs/promises';
import { basename, dirname, join, parse } from 'node:path';
import { renamePatiently, syncFolder, writeFileAtomically } from './atomicFile';
import { unfinishedChanges } from './databaseFile';
import { readIfAllowed } from './regularFile';

/** Of a copy of what somebody else wrote into an open library. */
export const CHANGED_ELSEWHERE_PREFIX = 'changed-elsewhere-';
/** Of a library's file that was replaced by what could be read of it. */
export const DAMAGED_PREFIX = 'damaged-';

/** A moment, now without another, as a part of file names. */
export const timestampSlug = (time = new Date()): string => time.toISOString().replace(/[:.]/g, '-');

const SLUG = /(\d{4}-\d\d-\d\dT\d\d)-(\d\d)-(\d\d)-(\d{3}Z)/g;

/** Says of two copies with a moment in their names whether they are of one kind. */
export const withoutTimes = (name: string): string => name.replace(SLUG, '');

/**
 * When a backup was made. Its own name knows best: copied to another disk, all get the moment of their copying, and
 * one from years ago may pass for the newest.
 */
export async function timeOfBackup(path: string): Promise<string> {
  const [named] = [...basename(path).matchAll(SLUG)].slice(-1);
  if (named) return `${named[1]}:${named[2]}:${named[3]}.${named[4]}`;
  return (await stat(path)).mtime.toISOString();
}

/**
 * Keeps a database file as it is, with what belongs to it, among the backups of its workspace. Answers the copy's path.
 * A second name for the same file costs no room, and saves leave it alone: they put another file in its place. A file
 * that only another user of the computer may read is moved.
 */
export async function keepDatabaseFile(path: string, name: string): Promise<string> {
  const folder = join(dirname(path), 'backups');
  const kept = join(folder, `${name}.db`);
  await mkdir(folder, { recursive: true });
  for (const ending of ['', ...(await unfinishedChanges(path))]) {
    await rm(kept + ending, { force: true });
    await link(path + ending, kept + ending).catch(async () => {
      const left = await readIfAllowed(path + ending);
      if (left) await writeFileAtomically(kept + ending, left.content);
      else await renamePatiently(path + ending, kept + ending);
    });
  }
  await syncFolder(folder);
  return kept;
}

/** A notice has room for a few. */
const MOST_TITLES = 12;

/** Writes the names of much that is lost beside the library or backup that lacks it. Answers where they stand. */
export async function listTitles(kept: string, titles: string[]): Promise<string | undefined> {
  if (titles.length <= MOST_TITLES) return undefined;
  const list = join(dirname(kept), `${parse(kept).name}.txt`);
  // A disk that takes no list may still take the library.
  return writeFileAtomically(list, `${titles.join('\n')}\n`).then(
    () => list,
    () => undefined,
  );
}
