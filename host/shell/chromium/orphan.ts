import { execFileSync } from 'node:child_process';
import { readFileSync, readlinkSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/** The profile's lock: a link to "machine-1234", with the process ID of the browser that uses the profile. */
const lockOf = (profile: string): string => join(profile, 'SingletonLock');

function browserUsing(profile: string): number | null {
  try {
    const pid = Number(/-(\d+)$/.exec(readlinkSync(lockOf(profile)))?.[1]);
    const command =
      process.platform === 'linux'
        ? readFileSync(`/proc/${pid}/cmdline`, 'utf8')
        : execFileSync('ps', ['-o', 'args=', '-p', String(pid)], { encoding: 'utf8' });
    // After a crash the profile's lock stays, and its process ID may belong to another program by now.
    return command.includes(profile) ? pid : null;
  } catch {
    return null;
  }
}

/**
 * Ends a browser that a killed host has left running, as happens with an open DevTools port: while it uses the profile,
 * no other can start. Only call it after `claimDataFolder`: then no living host uses that browser.
 */
export async function endOrphan(profile: string): Promise<void> {
  for (let attempt = 0; attempt < 50; attempt += 1) {
    const pid = browserUsing(profile);
    if (pid === null) {
      // A lock that a crash has left would keep the browser from starting if the computer has another name by now.
      rmSync(lockOf(profile), { force: true });
      return;
    }
    process.kill(pid, attempt < 40 ? 'SIGTERM' : 'SIGKILL');
    await wait(100);
  }
}
