import { fork } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { performance } from 'node:perf_hooks';
import { fileURLToPath } from 'node:url';
import { LorewickDatabase } from '../host/workspace/lorewickDatabase';
import { openWorkspace } from './autosave';
import type { Measurement } from './measurement';

const MEGABYTE = 2 ** 20;
const FOLDER = 'LOREWICK_MEASURE_BACKUP';
const PICTURES = 100;

interface Cost {
  tookMs: number;
  /** The longest time during which the process was blocked. */
  blockedMs: number;
  /** The peak of the used memory in MB, without what was in use before. */
  memory: number;
}

/** Measures a backup and its restore, in a separate process. */
export async function measure(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), 'lorewick-backup-'));
  try {
    const ws = await openWorkspace(folder, 30);
    await addPictures(ws);
    await ws.closeWhenIdle();
    const child = fork(fileURLToPath(import.meta.url), { env: { ...process.env, [FOLDER]: folder } });
    const [costs] = (await once(child, 'message')) as [Record<string, Cost>];
    return Object.entries(costs).map(([what, { tookMs, blockedMs, memory }]) => ({
      what: `${what} of 30 MB of text and 200 MB of pictures`,
      value: `${(tookMs / 1000).toFixed(1)} s`,
      against: `${memory.toFixed(0)} MB of memory more than before; the host answers nothing for at most ${blockedMs.toFixed(0)} ms`,
      aim: 'a few seconds',
    }));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function addPictures(ws: LorewickDatabase): Promise<void> {
  const folder = join(ws.workspacePath, 'media');
  await mkdir(folder, { recursive: true });
  await ws.coordinateWorkspaceMutation(async () => {
    for (let i = 0; i < PICTURES; i++) {
      const path = join(folder, `${i}.png`);
      await writeFile(path, randomBytes((200 * MEGABYTE) / PICTURES));
      ws.database.run(
        `INSERT INTO media_assets (id, project_id, title, file_path, created_at, updated_at)
         SELECT :path, id, 'Quay', :path, '2024', '2024' FROM projects LIMIT 1`,
        { ':path': path },
      );
    }
    await ws.persist();
  });
}

async function costOf(task: () => Promise<unknown>): Promise<Cost> {
  const memoryBefore = process.memoryUsage().rss;
  const start = performance.now();
  let last = start;
  let blockedMs = 0;
  let memory = 0;
  const watch = setInterval(() => {
    const now = performance.now();
    blockedMs = Math.max(blockedMs, now - last - 5);
    last = now;
    memory = Math.max(memory, process.memoryUsage().rss - memoryBefore);
  }, 5);
  await task();
  clearInterval(watch);
  return { tookMs: performance.now() - start, blockedMs, memory: memory / MEGABYTE };
}

if (process.env[FOLDER] && process.send) {
  const ws = new LorewickDatabase(process.env[FOLDER]);
  await ws.initialize();
  let backupPath = '';
  const backup = await costOf(async () => {
    backupPath = (await ws.createBackup()).backup.path;
  });
  process.send({ 'A backup': backup, 'Its restore': await costOf(() => ws.restoreBackup({ backupPath })) });
  process.disconnect();
}
