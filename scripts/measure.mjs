// `npm run measure` runs all benchmarks and prints their results; `npm run measure -- start` only measure/start.ts.
import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { ensureBrowser, ensureBuild, ensurePackages, root } from './ready.mjs';

ensurePackages();
await ensureBuild();
await ensureBrowser();

const wanted = process.argv.slice(2);
const names = readdirSync(join(root, 'measure'))
  .filter((file) => file.endsWith('.ts') && file !== 'measurement.ts')
  .map((file) => file.slice(0, -3))
  .filter((name) => wanted.length === 0 || wanted.includes(name));
const outDir = join(root, `dist/measure-${process.pid}`);
const { build } = await import('vite');
await build({
  configFile: false,
  logLevel: 'error',
  build: {
    ssr: true,
    outDir,
    target: 'node20',
    rollupOptions: {
      input: {
        ...Object.fromEntries(names.map((name) => [name, join(root, 'measure', `${name}.ts`)])),
        restoreWorker: join(root, 'host/workspace/restoreWorker.ts'),
        safetyWorker: join(root, 'host/safety/worker.ts'),
      },
      output: { chunkFileNames: '[name]-[hash].js' }, // no "assets/": the host expects its worker scripts beside it
    },
  },
});
try {
  for (const name of names) {
    const { measure } = await import(pathToFileURL(join(outDir, `${name}.js`)).href);
    for (const { what, against, value, aim } of await measure())
      console.log(`${what}: ${value} (${against}; aim ${aim})`);
  }
} finally {
  rmSync(outDir, { recursive: true, force: true });
}
