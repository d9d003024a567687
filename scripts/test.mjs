// `npm test` runs all tests, also end-to-end tests; `npm test -- host/database` only those of one folder.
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
const command = [join(root, 'node_modules/vitest/vitest.mjs'), 'run', '--reporter=default'];
const { status } = spawnSync(
  process.execPath,
  [...command, '--reporter=json', `--outputFile.json=${report}`, ...process.argv.slice(2)],
  { cwd: root, stdio: ['ignore', 'inherit', 'inherit'] },
);

let passed = 0;
let failed = 0;
try {
  for (const { status: outcome, assertionResults } of JSON.parse(readFileSync(report, 'utf8')).testResults) {
    const count = (wanted) => assertionResults.filter((test) => test.status === wanted).length;
    passed += count('passed');
    // A file that can't be loaded contains no failed test, but counts as one.
    failed += count('failed') || (outcome === 'failed' ? 1 : 0);
  }
} catch {
  console.error('The test run left no result.');
}
rmSync(folder, { recursive: true, force: true });
if (status !== 0) failed ||= 1; // an error outside the tests counts as a failed test
console.log(`${passed} passed, ${failed} failed`);
process.exit(failed === 0 && passed > 0 ? 0 : 1);
