import { createHash, randomBytes } from 'node:crypto';
import { chmodSync, lstatSync, mkdirSync, openSync, realpathSync, renameSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const patienceMs = 30_000;
/** On a slow disk the last work takes its time: a large library is written, or the application installs itself. */
const patienceWithLastWorkMs = 300_000;

/** Systems take 103 bytes, and `removeLeftAddress` needs room for more. */
const LONGEST_SOCKET_PATH = 90;

/**
 * Addresses that only hosts of this data folder use, the best first: in the folder itself nobody else can take it, but
 * some disks take no sockets. Linux also has a short name for a folder whose own is too long.
 */
function addressesOf(folder: string): [best: string, otherwise?: string] {
  const id = `lorewick-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return [`\\\\.\\pipe\\${id}`];
  const socket = join(folder, 'instance.sock');
  const elsewhere = join(tmpdir(), `${id}.sock`);
  if (Buffer.byteLength(socket) <= LONGEST_SOCKET_PATH) return [socket, elsewhere];
  if (process.platform !== 'linux') return [elsewhere];
  return [`/proc/self/fd/${openSync(folder, 'r')}/instance.sock`, elsewhere]; // open until this host ends
}

/** Other users of the machine have no business in a library, nor in one from an earlier version. */
function closeToOthers(folder: string): void {
  try {
    chmodSync(folder, 0o700);
  } catch {} // on a disk that knows no such rights
}

/** Whether the caller shall leave the folder to this host; `version` is the caller's. */
type OnCall = (version: string) => boolean;

function listen(address: string, onCall: OnCall): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server = createServer((caller) => {
      caller.on('error', () => {});
      caller.once('data', (version) => caller.end(onCall(version.toString()) ? 'here' : 'ending'));
    });
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
    );
    server.listen(address, () => {
      // Left behind, it would hold up the next start, which has to find out that nobody is there.
      process.once('exit', () => server.close());
      resolve(true);
    });
    server.unref();
  });
}

/** One folder has one, however it was written. Some network drives refuse the system's own call. */
function realPath(folder: string): string {
  try {
    return realpathSync.native(folder);
  } catch {
    return realpathSync(folder);
  }
}

/** In a folder for everybody, another user may take the address and answer in the place of the author's own host. */
const isOwn = (address: string): boolean =>
  process.platform === 'win32' || lstatSync(address, { throwIfNoEntry: false })?.uid === process.getuid?.();

/** What it says; "silent" when it is too busy to answer, "gone" when a crash left only its address. */
async function callRunningHost(address: string, version: string): Promise<string> {
  if (!isOwn(address)) return 'silent';
  return new Promise((resolve) => {
    const call = connect(address, () => call.write(version));
    call.setTimeout(patienceMs, () => call.destroy());
    call.once('data', (answer) => resolve(answer.toString()));
    call.once('error', () => resolve('gone'));
    call.once('close', () => resolve('silent'));
  });
}

/** Removes the address that a crash left, and not the one that another start has taken in its place meanwhile. */
async function removeLeftAddress(address: string, version: string): Promise<void> {
  const aside = `${address}.${randomBytes(4).toString('hex')}`;
  try {
    renameSync(address, aside);
    if ((await callRunningHost(aside, version)) === 'gone') rmSync(aside);
    else renameSync(aside, address);
  } catch {} // another start was faster
}

/**
 * Two hosts would each write the whole database and erase the other's chapters: the second asks the first to come
 * forward and gets false. A first one that is ending, for which `onCall` answers false, is waited for.
 */
export async function claimFolder(folder: string, version: string, onCall: OnCall): Promise<boolean> {
  mkdirSync(folder, { recursive: true });
  closeToOthers(folder);
  const [best, otherwise] = addressesOf(realPath(folder));
  // Where an earlier version listens, when the folder's name is long.
  if (otherwise && !(await takeFromRunningHost(otherwise, version, async () => !isOwn(otherwise))))
    return false;
  return claimAddress(best, version, onCall).catch((error) => {
    if (otherwise === undefined || !TAKES_NO_SOCKETS.includes(error.code)) throw error;
    return claimAddress(otherwise, version, onCall);
  });
}

/** What a disk answers that knows no sockets. */
const TAKES_NO_SOCKETS = ['EPERM', 'ENOTSUP', 'EOPNOTSUPP'];

const claimAddress = (address: string, version: string, onCall: OnCall): Promise<boolean> =>
  takeFromRunningHost(address, version, () => listen(address, onCall));

/** False when the host that listens there stays. */
async function takeFromRunningHost(
  address: string,
  version: string,
  take: () => Promise<boolean>,
): Promise<boolean> {
  const start = Date.now();
  let deadline = start + patienceMs;
  while (Date.now() < deadline) {
    if (await take()) return true;
    const answer = await callRunningHost(address, version);
    if (answer === 'here') return false;
    if (answer === 'ending') deadline = start + patienceWithLastWorkMs;
    if (answer === 'gone' && process.platform !== 'win32') await removeLeftAddress(address, version);
    await wait(100);
  }
  throw new Error('Another running copy of The Lorewick does not answer.');
}
