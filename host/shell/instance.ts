import { createHash, randomBytes } from 'node:crypto';
import { chmodSync, lstatSync, mkdirSync, openSync, realpathSync, renameSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const patienceMs = 30_000;
/** How long to wait for a host that is ending: it may be writing a large library or installing the application. */
const patienceWithLastWorkMs = 300_000;

/** macOS allows 103 bytes, and `removeLeftAddress` appends nine. */
const LONGEST_SOCKET_PATH = 90;

/**
 * The possible addresses of the host's socket, best first. Nobody else can take the one in the data folder itself, but
 * some disks don't support sockets. If the folder's path is too long, Linux has a short one for it below /proc.
 */
function addressesOf(folder: string): [best: string, otherwise?: string] {
  const id = `lorewick-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return [`\\\\.\\pipe\\${id}`];
  const socket = join(folder, 'instance.sock');
  const elsewhere = join(tmpdir(), `${id}.sock`);
  if (Buffer.byteLength(socket) <= LONGEST_SOCKET_PATH) return [socket, elsewhere];
  if (process.platform !== 'linux') return [elsewhere];
  return [`/proc/self/fd/${openSync(folder, 'r')}/instance.sock`, elsewhere]; // the folder stays open until we exit
}

/** Keeps other users of the computer out of the data folder, also if an earlier version has created it. */
function closeToOthers(folder: string): void {
  try {
    chmodSync(folder, 0o700);
  } catch {} // some disks have no permissions
}

/** Called when a second host, of this `version`, wants the data folder. Returns true if the running host keeps it. */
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
      // Removes the socket, or the next start would have to find out first that nobody listens there.
      process.once('exit', () => server.close());
      resolve(true);
    });
    server.unref();
  });
}

/** The folder's path without links, so that all hosts use the same one. `native` fails on some network drives. */
function realPath(folder: string): string {
  try {
    return realpathSync.native(folder);
  } catch {
    return realpathSync(folder);
  }
}

/** Whether the author owns the socket. In the temporary folder, another user could pretend to be the running host. */
const isOwn = (address: string): boolean =>
  process.platform === 'win32' || lstatSync(address, { throwIfNoEntry: false })?.uid === process.getuid?.();

/** Returns "here" if the host stays, "ending", "silent" if it doesn't respond, "gone" if it left only its socket. */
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

/** Tells the socket at an address from later ones there, which may have the same inode. */
function socketAt(address: string): string | undefined {
  if (process.platform === 'win32') return undefined; // a named pipe is no file: looking at it would connect to it
  const found = lstatSync(address, { throwIfNoEntry: false });
  return found && `${found.ino} ${found.mtimeMs}`;
}

/** Removes the socket that a crash has left, but not one that another start has created there since. */
async function removeLeftAddress(address: string, left: string, version: string): Promise<void> {
  // While the socket of a running host is renamed, a third start could take the address and be a second host.
  if (socketAt(address) !== left) return;
  const aside = `${address}.${randomBytes(4).toString('hex')}`;
  try {
    renameSync(address, aside);
    if ((await callRunningHost(aside, version)) === 'gone') rmSync(aside);
    else renameSync(aside, address);
  } catch {} // another start has already removed the socket
}

/**
 * The single-instance lock: two hosts would overwrite each other's chapters. Returns false if another host keeps the
 * folder; it shows its window then. A host that is ending (its `onCall` returns false) is waited for.
 */
export async function claimFolder(folder: string, version: string, onCall: OnCall): Promise<boolean> {
  mkdirSync(folder, { recursive: true });
  closeToOthers(folder);
  const [best, otherwise] = addressesOf(realPath(folder));
  // A running host may listen outside the data folder: an earlier version, or any if the disk doesn't support sockets.
  if (otherwise && !(await takeFromRunningHost(otherwise, version, async () => !isOwn(otherwise))))
    return false;
  return claimAddress(best, version, onCall).catch((error) => {
    if (otherwise === undefined || !TAKES_NO_SOCKETS.includes(error.code)) throw error;
    return claimAddress(otherwise, version, onCall);
  });
}

/** The errors of disks that don't support sockets. */
const TAKES_NO_SOCKETS = ['EPERM', 'ENOTSUP', 'EOPNOTSUPP'];

const claimAddress = (address: string, version: string, onCall: OnCall): Promise<boolean> =>
  takeFromRunningHost(address, version, () => listen(address, onCall));

/** Waits until no host uses the address: then `take` returns true. Returns false if the host there keeps running. */
async function takeFromRunningHost(
  address: string,
  version: string,
  take: () => Promise<boolean>,
): Promise<boolean> {
  const start = Date.now();
  let deadline = start + patienceMs;
  let refusing: string | undefined;
  while (Date.now() < deadline) {
    if (await take()) return true;
    const called = socketAt(address);
    const answer = await callRunningHost(address, version);
    if (answer === 'here') return false;
    if (answer === 'ending') deadline = start + patienceWithLastWorkMs;
    // A host that is just starting also refuses: it creates its socket before it listens there.
    if (answer === 'gone' && called && called === refusing) await removeLeftAddress(address, called, version);
    refusing = answer === 'gone' ? called : undefined;
    await wait(100);
  }
  throw new Error('Another running copy of The Lorewick does not answer.');
}
