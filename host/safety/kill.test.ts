import { rm } from 'node:fs/promises';
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'vite';
import { expect, test } from 'vitest';

test('a restore killed at any step is finished or undone, also when that is killed in turn', {
  timeout: 120_000,
}, async () => {
  const outDir = resolve(`dist/test-restore-${process.pid}`); // for the compiled code of the process to kill
  try {
    const options = { ssr: 'measure/restore.ts', outDir, target: 'node20' };
    await build({ configFile: false, logLevel: 'error', build: options });
    const { killWhileRestoring } = await import(pathToFileURL(`${outDir}/restore.js`).href);
    // Kills the restoring process at every third step only; `npm run measure -- restore` kills it at each.
    expect((await killWhileRestoring(3)).failures).toEqual([]);
  } finally {
    await rm(outDir, { recursive: true, force: true });
  }
});
