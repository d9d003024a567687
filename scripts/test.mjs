// `npm test`: every test, unit tests and journeys. `npm test -- host/database` runs only these.
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ensurePackages, ensureProgram, root } from './ready.mjs';

ensurePackages();
ensureProgram(
  () => spawnSync('sqlite3', ['--version']).status === 0,
  'sqlite3',
  'The tests read the database with the command "sqlite3": install it and put it on the PATH.',
);

const folder = mkdtempSync(join(tmpdir(), 'lorewick-tests-'));
const report = join(folder, 'report.json');
const { status } = spawnSync(
  process.execPath,
  [
    join(root, 'node_modules/vitest/vitest.mjs'),
    'run',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
    ...process.argv.slice(2),
  ],
  { cwd: root, stdio: ['ignore', 'inherit', 'inherit'] },
);

let passed = 0;
let failed = 0;
try {
  const result = JSON.parse(readFileSync(report, 'utf8'));
  // A file that could not even be loaded holds no failed test, but it is a failure.
  const unloaded = result.testResults.filter(
    (file) => file.status === 'failed' && !file.assertionResults.some((test) => test.status === 'failed'),
  );
  passed = result.numPassedTests;
  failed = result.numFailedTests + unloaded.length;
} catch {
  console.error('The test run left no result.');
}
rmSync(folder, { recursive: true, force: true });
if (status !== 0 && failed === 0) failed = 1;
console.log(`${passed} passed, ${failed} failed`);
process.exit(failed === 0 ? 0 : 1);
