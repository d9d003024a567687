import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { LorewickDatabase } from '../host/workspace/lorewickDatabase';
import { openWorkspace, saveChapter } from './autosave';
import type { Measurement } from './measurement';

const MEGABYTE = 2 ** 20;
const FOLDER = 'LOREWICK_MEASURE_MEMORY';

/** Measures the memory of a host that has opened a workspace, shown it and saved changes; in a separate process. */
export async function measure(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), 'lorewick-memory-'));
  try {
    await (await openWorkspace(folder, 30)).closeWhenIdle();
    const child = fork(fileURLToPath(import.meta.url), { env: { ...process.env, [FOLDER]: folder } });
    const [{ used, size }] = (await once(child, 'message')) as [{ used: number; size: number }];
    return [
      {
        what: 'Memory of the host',
        value: `${used.toFixed(0)} MB`,
        against: `a database of ${size.toFixed(0)} MB`,
        aim: `3 times that and 150 MB: ${(3 * size + 150).toFixed(0)} MB`,
      },
    ];
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

if (process.env[FOLDER] && process.send) {
  const ws = new LorewickDatabase(process.env[FOLDER]);
  await ws.initialize();
  await ws.getWorkspaceSnapshot();
  for (let i = 0; i < 10; i++) await saveChapter(ws, i);
  const size = (await stat(ws.databasePath)).size / MEGABYTE;
  process.send({ used: process.memoryUsage().rss / MEGABYTE, size });
  process.disconnect();
}
