import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { resolve, sep } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isMainThread, Worker } from 'node:worker_threads';

/*
 * A network drive that is off holds each question for seconds, and whoever waits for the answer with it. So a folder that
 * may lie on one is asked here first. While it counts as silent, nobody else asks it anything.
 */

const LIMIT_MS = 1500;
/** For a folder that the author wants to have open: a disk that sleeps takes some seconds to wake. */
export const WAKING_MS = 10_000;
const FORGOTTEN_AFTER_MS = 30_000;

/** Since when. */
const silent = new Map<string, number>();

/** Whether a folder says in time what it is, be it that it is not there. With a limit of its own it is asked anew. */
export async function answers(path: string, limitMs?: number): Promise<boolean> {
  const folder = resolve(path);
  if (limitMs === undefined && isSilent(folder)) return false;
  const began = performance.now();
  const isThere = await Promise.race([ask(folder), wait(limitMs ?? LIMIT_MS, false, { ref: false })]);
  // A drive that is off may also say after a while that it knows nothing.
  const isInTime = isThere || performance.now() - began < LIMIT_MS;
  if (isInTime) silent.delete(folder);
  else silent.set(folder, performance.now());
  return isInTime;
}

/** For those that are about to be looked at or compared. */
export async function findSilent(folders: readonly string[]): Promise<void> {
  const left = folders.filter(Boolean).values();
  for (const folder of left) if (!(await answers(folder))) break;
  await Promise.all([...left].map((folder) => answers(folder)));
}

const asked = new Map<string, Promise<boolean>>();

/** Node reads and writes all files in four threads: while one of them hangs, each further question gets its own. */
function ask(folder: string): Promise<boolean> {
  const known = asked.get(folder);
  if (known) return known;
  const question = asked.size === 0 ? stat(folder).then(Boolean) : askInThread(folder);
  const answer = question.catch(() => false).finally(() => asked.delete(folder));
  asked.set(folder, answer);
  return answer;
}

function askInThread(folder: string): Promise<boolean> {
  const question =
    "process.exit(require('node:fs').existsSync(require('node:worker_threads').workerData) ? 0 : 1)";
  const worker = new Worker(question, { eval: true, workerData: folder });
  worker.unref();
  return new Promise((tell) => worker.once('exit', (code) => tell(code === 0)));
}

// The end of the process would wait for a drive that is off, and the next start for the end.
process.once('exit', () => {
  if (isMainThread && [...asked.keys()].some((folder) => silent.has(folder)))
    process.kill(process.pid, 'SIGKILL');
});

function isSilent(place: string): boolean {
  for (const [folder, since] of silent)
    if (place === folder || place.startsWith(folder + sep))
      return performance.now() - since < FORGOTTEN_AFTER_MS;
  return false;
}

/** As `existsSync`, without a word to a silent folder or anything in it. */
export function isHere(path: string): boolean {
  const place = resolve(path);
  return !isSilent(place) && existsSync(place);
}
