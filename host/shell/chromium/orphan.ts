import { execFileSync } from 'node:child_process';
import { readFileSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/** The browser that holds the profile, as the profile's own lock names it: "machine-1234". */
function holderOf(profile: string): number | null {
  try {
    const pid = Number(/-(\d+)$/.exec(readlinkSync(join(profile, 'SingletonLock')))?.[1]);
    const command =
      process.platform === 'linux'
        ? readFileSync(`/proc/${pid}/cmdline`, 'utf8')
        : execFileSync('ps', ['-o', 'args=', '-p', String(pid)], { encoding: 'utf8' });
    // The lock outlives a crash, and its number may by now be another program's.
    return command.includes(profile) ? pid : null;
  } catch {
    return null;
  }
}

/**
 * A host that was killed can leave its browser behind (it does while a DevTools port is open), and a browser with a
 * profile in use does not start. Whoever calls holds the data folder: no living host uses this one.
 */
export async function endOrphan(profile: string): Promise<void> {
  for (let attempt = 0; attempt < 50; attempt += 1) {
    const pid = holderOf(profile);
    if (pid === null) return;
    process.kill(pid, attempt < 40 ? 'SIGTERM' : 'SIGKILL');
    await wait(100);
  }
}
