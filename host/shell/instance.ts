import { createHash } from 'node:crypto';
import { mkdirSync, realpathSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const patienceMs = 30_000;

/** An address that only hosts of this data folder know. On Linux it leaves no file behind, whatever happens. */
function addressOf(folder: string): string {
  const id = `lorewick-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${id}`;
  return process.platform === 'linux' ? `\0${id}` : join(folder, 'instance.sock');
}

function listen(address: string, onCall: () => boolean): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server = createServer((caller) => {
      caller.on('error', () => {});
      caller.end(onCall() ? 'here' : 'ending');
    });
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
    );
    server.listen(address, () => resolve(true));
    server.unref();
  });
}

/** What it says; "silent" when it is too busy to answer, "gone" when a crash left only its address. */
function callRunningHost(address: string): Promise<string> {
  return new Promise((resolve) => {
    const call = connect(address);
    call.setTimeout(patienceMs, () => call.destroy());
    call.once('data', (answer) => resolve(answer.toString()));
    call.once('error', () => resolve('gone'));
    call.once('close', () => resolve('silent'));
  });
}

/**
 * Two hosts would each write the whole database and erase the other's chapters: the second asks the first to come
 * forward and gets false. A first one that is ending, for which `onCall` answers false, is waited for.
 */
export async function claimFolder(folder: string, onCall: () => boolean): Promise<boolean> {
  mkdirSync(folder, { recursive: true });
  const address = addressOf(realpathSync(folder));
  const deadline = Date.now() + patienceMs;
  while (Date.now() < deadline) {
    if (await listen(address, onCall)) return true;
    const answer = await callRunningHost(address);
    if (answer === 'here') return false;
    if (answer === 'gone' && process.platform === 'darwin') rmSync(address, { force: true });
    await wait(100);
  }
  throw new Error('Another running copy of The Lorewick does not answer.');
}
