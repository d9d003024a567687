import { rm } from 'node:fs/promises';
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'vite';
import { expect, test } from 'vitest';

test('a kill in the middle of saving loses nothing that was reported as saved', async () => {
  const outDir = resolve(`dist/test-kill-${process.pid}`); // gets the JavaScript of the process to kill
  try {
    await build({
      configFile: false,
      logLevel: 'error',
      build: { ssr: 'measure/kill.ts', outDir, target: 'node20' },
    });
    const { killWhileSaving } = await import(pathToFileURL(`${outDir}/kill.js`).href);
    expect((await killWhileSaving(10)).failures).toEqual([]);
  } finally {
    await rm(outDir, { recursive: true, force: true });
  }
}, 120_000);
