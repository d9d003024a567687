// `npm run sample -- FOLDER` fills an empty data folder with a large, realistic library, to try the application out.
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { ensurePackages, root } from './ready.mjs';

const [given] = process.argv.slice(2);
if (!given) {
  console.error('Say where: npm run sample -- FOLDER');
  process.exit(1);
}
const folder = resolve(given);
// Only an existing folder with something in it is refused. A missing folder passes, and so does an
// empty one. The check comes before the build, so a wrong path ends the run before anything is
// written.
if (existsSync(folder) && readdirSync(folder).length > 0) {
  console.error(`${folder} is not empty. Nothing was written.`);
  process.exit(1);
}

ensurePackages();
/**
 * The process id keeps two runs at the same time from overwriting or deleting each other's build.
 */
const outDir = join(root, `dist/sample-${process.pid}`);
/**
 * Loaded here and not at the top, because static imports are resolved before `ensurePackages`
 * could run.
 */
const { build } = await import('vite');
await build({
  configFile: false,
  logLevel: 'error',
  build: { ssr: join(root, 'scripts/sample/library.ts'), outDir, target: 'node20' },
});
try {
  // `import()` needs a file URL here, because it would read the drive letter of a Windows path as
  // a URL scheme.
  const { makeLibrary } = await import(pathToFileURL(join(outDir, 'library.js')).href);
  const { documents, words, megabytes } = await makeLibrary(folder, root);
  console.log(
    `${documents} documents with ${words.toLocaleString('en')} words (${megabytes} MB) in ${folder}`,
  );
  console.log('It is a data folder. Start the application with it:');
  console.log(
    process.platform === 'win32'
      ? `  $env:LOREWICK_USER_DATA_PATH="${folder}"; npm.cmd start`
      : `  LOREWICK_USER_DATA_PATH="${folder}" npm start`,
  );
} finally {
  rmSync(outDir, { recursive: true, force: true });
}
