import { fork } from 'node:child_process';
import fs from 'node:fs';
import { cp, mkdtemp, rename, rm } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isDeepStrictEqual } from 'node:util';
import { hasRestoreJournal } from '../host/safety/journal';
import { authorState, readLibrary, writeLibrary } from '../host/safety/testBackups';
import { LorewickDatabase } from '../host/workspace/lorewickDatabase';
import type { Measurement } from './measurement';

/** Kills a process at each step of restoring a backup, and counts the damaged libraries. */
export async function measure(): Promise<Measurement[]> {
  const { failures, kills } = await killWhileRestoring(1);
  for (const failure of failures) console.error(failure);
  return [
    {
      what: 'Libraries damaged by a kill in the middle of a restore',
      value: `${failures.length} of ${kills}`,
      against: 'every change to the workspace folder cut short, and then the start that undoes it',
      aim: '0',
    },
  ];
}

const LANES = 4;
/** Opening a library undoes an interrupted restore in at most this many steps. */
const STEPS_OF_OPENING = 14;

/** Kills a restore at every n-th step (n is `every`). The next start must find the old library or the backup's. */
export async function killWhileRestoring(every: number): Promise<{ failures: string[]; kills: number }> {
  const folder = await mkdtemp(join(tmpdir(), 'lorewick-restore-'));
  const failures: string[] = [];
  let kills = 0;
  try {
    const ws = new LorewickDatabase(join(folder, 'library'));
    await ws.initialize();
    const { projectId } = await writeLibrary(ws, folder, 'first');
    const { backup } = await ws.createBackup(authorState(projectId, 'Eyes'));
    const expected = [readLibrary(ws)];
    await writeLibrary(ws, folder, 'second');
    expected.push(readLibrary(ws));
    await ws.closeWhenIdle();

    const lane = async (first: number) => {
      for (let step = first; ; step += LANES * every) {
        const firstPath = join(folder, String(step));
        await cp(ws.workspacePath, firstPath, { recursive: true });
        const backupPath = join(firstPath, 'backups', backup.filename);
        const cut = await runUntilKilled({ workspacePath: firstPath, backupPath, killAtStep: step });
        // Sometimes the library has moved, as on a USB stick that gets another drive letter.
        const workspacePath = step % 2 ? firstPath : `${firstPath}-moved`;
        await rename(firstPath, workspacePath);
        await runUntilKilled({ workspacePath, killAtStep: (step % STEPS_OF_OPENING) + 1 });
        const found = await openLibrary(workspacePath);
        if (!expected.some((library) => isDeepStrictEqual(library, found))) {
          failures.push(`Killed in "${cut}": ${JSON.stringify(found)}`);
        }
        await rm(workspacePath, { recursive: true });
        if (cut === null) return; // the restore has fewer than `step` steps
        kills++;
      }
    };
    await Promise.all(Array.from({ length: LANES }, (_, number) => lane(1 + number * every)));
    return { failures, kills };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function openLibrary(workspacePath: string): Promise<unknown> {
  const ws = new LorewickDatabase(workspacePath);
  try {
    await ws.initialize();
    return hasRestoreJournal(workspacePath) ? 'The journal is still there.' : readLibrary(ws);
  } catch (error) {
    return String(error);
  } finally {
    await ws.closeWhenIdle();
  }
}

interface Task {
  workspacePath: string;
  /** The backup to restore. Without it, the workspace is only opened. */
  backupPath?: string;
  killAtStep: number;
}

/** Returns the step at which the process was killed; null if it had fewer steps. */
function runUntilKilled(task: Task): Promise<string | null> {
  const child = fork(fileURLToPath(import.meta.url), {
    env: { ...process.env, [TASK]: JSON.stringify(task) },
  });
  let cut: string | null = null;
  child.on('message', (step) => {
    cut = String(step);
  });
  return new Promise((resolve, reject) => {
    child.once('error', reject);
    child.once('close', (code) =>
      cut !== null || code === 0 ? resolve(cut) : reject(new Error('The restoring process ended by itself.')),
    );
  });
}

/** The file operations that count as steps. Each function does half of its operation, as a kill in the middle would. */
const HALF_DONE: Record<string, (...paths: string[]) => void> = {
  rename() {},
  mkdir() {},
  mkdtemp() {},
  open() {},
  copyFile(from = '', to = '') {
    const bytes = fs.readFileSync(from);
    fs.writeFileSync(to, bytes.subarray(0, bytes.length / 2));
  },
  rm(path = '') {
    const isFolder = fs.existsSync(path) && fs.statSync(path).isDirectory();
    const [first] = isFolder ? fs.readdirSync(path) : [];
    if (first) fs.rmSync(join(path, first), { recursive: true });
  },
};

/** Counts the changes to entries of `folder`, and kills this process in the middle of change number `last`. */
function killAtStep(last: number, folder: string): void {
  let step = 0;
  // Hides the worker scripts, so that no work is done in other threads, where its steps wouldn't be counted.
  const { existsSync } = fs;
  fs.existsSync = (path) => !String(path).endsWith('Worker.js') && existsSync(path);
  const operations = fs.promises as unknown as Record<string, (...args: unknown[]) => unknown>;
  for (const [name, doHalf] of Object.entries(HALF_DONE)) {
    const operation = operations[name] as (...args: unknown[]) => unknown;
    operations[name] = (...args) => {
      const isChange = name !== 'open' || /[wa+]/.test(String(args[1]));
      const paths = args.filter((arg) => typeof arg === 'string');
      if (!isChange || !paths.some((path) => dirname(path) === folder)) return operation(...args);
      step++;
      if (step < last) return operation(...args);
      process.send?.(`${name} ${paths.join(' ')}`, () => {
        doHalf(...paths);
        process.kill(process.pid, 'SIGKILL');
      });
      return new Promise(() => {});
    };
  }
  syncBuiltinESMExports();
}

const TASK = 'LOREWICK_KILL_RESTORE';
const task = process.env[TASK];
if (task && process.send) {
  const { workspacePath, backupPath, killAtStep: last }: Task = JSON.parse(task);
  killAtStep(last, workspacePath);
  const ws = new LorewickDatabase(workspacePath);
  if (backupPath) await ws.restoreBackup({ backupPath });
  else await ws.initialize();
  process.disconnect();
}
