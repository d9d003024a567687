import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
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
const ASKED_AGAIN_AFTER_MS = 30_000;

/** Since when. */
const silent = new Map<string, number>();

/** Whether a folder says in time what it is, be it that it is not there. With a limit of its own it is asked anew. */
export async function answers(path: string, limitMs?: number): Promise<boolean> {
  const folder = resolve(path);
  const began = performance.now();
  const isFresh = (known: string) => began - (silent.get(known) ?? 0) < ASKED_AGAIN_AFTER_MS;
  if (limitMs === undefined && silentAround(folder).some(isFresh)) return false;
  const isThere = await Promise.race([ask(folder), wait(limitMs ?? LIMIT_MS, null, { ref: false })]);
  // A drive that is off may also say after a while that it knows nothing.
  const isInTime = isThere || (isThere === false && performance.now() - began < LIMIT_MS);
  if (isInTime) for (const known of silentAround(folder)) silent.delete(known);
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

/** Before the end: until each question on its way is answered, or its folder known as silent. */
export const lastAnswers = (): Promise<void> => findSilent([...asked.keys()]);

/**
 * What a folder is the system may still know of a drive that has just gone off; what is in it, it asks the drive. Node
 * reads and writes all files in four threads: while one of them hangs, each further question gets its own.
 */
function ask(folder: string): Promise<boolean> {
  const known = asked.get(folder);
  if (known) return known;
  const question = asked.size === 0 ? readdir(folder).then(() => true) : askInThread(folder);
  const answer = question.catch(() => false).finally(() => asked.delete(folder));
  asked.set(folder, answer);
  return answer;
}

function askInThread(folder: string): Promise<boolean> {
  const question =
    "try { require('node:fs').readdirSync(require('node:worker_threads').workerData) } catch { process.exit(1) }";
  const worker = new Worker(question, { eval: true, workerData: folder });
  worker.unref();
  return new Promise((tell) => worker.once('exit', (code) => tell(code === 0)));
}

// The end of the process would wait for a drive that is off, and the next start for the end.
process.once('exit', () => {
  if (isMainThread && [...asked.keys()].some((folder) => silent.has(folder)))
    process.kill(process.pid, 'SIGKILL');
});

/** Until it has answered again: whoever looks at it unasked would wait for it. */
export const isSilent = (path: string): boolean => silentAround(path).length > 0;

/** The silent folders that are or hold this one. */
function silentAround(path: string): string[] {
  const place = resolve(path);
  return [...silent.keys()].filter((folder) => place === folder || place.startsWith(folder + sep));
}

/** As `existsSync`, without a word to a silent folder or anything in it. */
export function isHere(path: string): boolean {
  return !isSilent(path) && existsSync(path);
}
