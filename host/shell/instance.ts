import { createHash } from 'node:crypto';
import { mkdirSync, realpathSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';

/** An address that only hosts of this data folder know. On Linux it leaves no file behind, whatever happens. */
function addressOf(folder: string): string {
  const id = `lorewick-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${id}`;
  return process.platform === 'linux' ? `\0${id}` : join(folder, 'instance.sock');
}

function listen(address: string, onCall: () => void): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server = createServer((caller) => {
      caller.on('error', () => {});
      onCall();
      caller.end('here');
    });
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
    );
    server.listen(address, () => resolve(true));
    server.unref();
  });
}

function callRunningHost(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const call = connect(address);
    call.once('data', () => resolve(true));
    call.once('error', () => resolve(false));
    call.once('close', () => resolve(false));
  });
}

/**
 * Two hosts would each write the whole database and erase the other's chapters: the second asks the first to come
 * forward and gets false.
 */
export async function claimFolder(folder: string, onCall: () => void): Promise<boolean> {
  mkdirSync(folder, { recursive: true });
  const address = addressOf(realpathSync(folder));
  for (let attempt = 0; attempt < 5; attempt += 1) {
    if (await listen(address, onCall)) return true;
    if (await callRunningHost(address)) return false;
    if (process.platform === 'darwin') rmSync(address, { force: true }); // left by a crash
  }
  throw new Error('Another running copy of The Lorewick does not answer.');
}
