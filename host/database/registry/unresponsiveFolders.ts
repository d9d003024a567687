import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { resolve, sep } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isMainThread, Worker } from 'node:worker_threads';

/*
 * If a network drive is off, each file system call on it hangs for seconds, and blocks everything that waits for it. So
 * folders that may be on such a drive are probed here before they are accessed, and left alone if they don't respond.
 */

const TIMEOUT_MS = 1500;
/** A timeout for folders that the author wants to open: a sleeping disk takes some seconds to wake up. */
export const WAKING_MS = 10_000;
const PROBE_AGAIN_AFTER_MS = 30_000;

/** The unresponsive folders, with the time at which each was found to be so. */
const unresponsive = new Map<string, number>();

/** Whether a folder responds in time, as a missing one does too. With a `timeoutMs`, earlier failures don't count. */
export async function isResponsive(path: string, timeoutMs?: number): Promise<boolean> {
  const folder = resolve(path);
  const began = performance.now();
  const isFresh = (known: string) => began - (unresponsive.get(known) ?? 0) < PROBE_AGAIN_AFTER_MS;
  if (timeoutMs === undefined && unresponsiveAround(folder).some(isFresh)) return false;
  const isThere = await Promise.race([probe(folder), wait(timeoutMs ?? TIMEOUT_MS, null, { ref: false })]);
  // Instead of hanging, a drive that is off may also report an error after a while.
  const isInTime = isThere || (isThere === false && performance.now() - began < TIMEOUT_MS);
  if (isInTime) for (const known of unresponsiveAround(folder)) unresponsive.delete(known);
  else unresponsive.set(folder, performance.now());
  return isInTime;
}

/** Probes folders before they are accessed, so that `isUnresponsive` and `existsWithoutHanging` know about them. */
export async function probeFolders(folders: readonly string[]): Promise<void> {
  const left = folders.filter(Boolean).values();
  for (const folder of left) if (!(await isResponsive(folder))) break;
  await Promise.all([...left].map((folder) => isResponsive(folder)));
}

const runningProbes = new Map<string, Promise<boolean>>();

/** For the end of the process: waits until each running probe has ended or timed out. */
export const finishProbes = (): Promise<void> => probeFolders([...runningProbes.keys()]);

/**
 * Probes a folder by listing it, because the system may answer `stat` from a cache after the drive has gone off. Node
 * has only four threads for all file access, so while one probe may be hanging, others get a thread of their own.
 */
function probe(folder: string): Promise<boolean> {
  const known = runningProbes.get(folder);
  if (known) return known;
  const listing = runningProbes.size === 0 ? readdir(folder).then(() => true) : probeInThread(folder);
  const outcome = listing.catch(() => false).finally(() => runningProbes.delete(folder));
  runningProbes.set(folder, outcome);
  return outcome;
}

function probeInThread(folder: string): Promise<boolean> {
  const script =
    "try { require('node:fs').readdirSync(require('node:worker_threads').workerData) } catch { process.exit(1) }";
  const worker = new Worker(script, { eval: true, workerData: folder });
  return new Promise((done) => worker.once('exit', (code) => done(code === 0)));
}

// A hanging probe would keep this process alive, and the next start of the application waits for its end.
process.once('exit', () => {
  if (isMainThread && [...runningProbes.keys()].some((folder) => unresponsive.has(folder)))
    process.kill(process.pid, 'SIGKILL');
});

/** Whether accessing `path` would hang: it or a folder above it didn't respond to the last probe. */
export const isUnresponsive = (path: string): boolean => unresponsiveAround(path).length > 0;

/** The unresponsive folders among `path` and the folders above it. */
function unresponsiveAround(path: string): string[] {
  const target = resolve(path);
  return [...unresponsive.keys()].filter((folder) => target === folder || target.startsWith(folder + sep));
}

/** As `existsSync`, but returns false for everything in an unresponsive folder, without accessing it. */
export function existsWithoutHanging(path: string): boolean {
  return !isUnresponsive(path) && existsSync(path);
}
