// `npm test`: every test, unit tests and journeys. `npm test -- host/database` runs only these.
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { ensurePackages, ensureProgram, root } from './ready.mjs';

ensurePackages();
ensureProgram(
  () => spawnSync('sqlite3', ['--version']).status === 0,
  'sqlite3',
  'The tests read the database with the command "sqlite3": install it and put it on the PATH.',
);

/** Answers how many tests of each file passed and failed, and whether the run as a whole was sound. */
function runTests(...args) {
  const folder = mkdtempSync(join(tmpdir(), 'lorewick-tests-'));
  const report = join(folder, 'report.json');
  const command = [join(root, 'node_modules/vitest/vitest.mjs'), 'run', '--reporter=default'];
  const { status } = spawnSync(
    process.execPath,
    [...command, '--reporter=json', `--outputFile.json=${report}`, ...args],
    { cwd: root, stdio: ['ignore', 'inherit', 'inherit'] },
  );
  const files = new Map();
  try {
    for (const { name, status: outcome, assertionResults } of JSON.parse(readFileSync(report, 'utf8'))
      .testResults) {
      const count = (wanted) => assertionResults.filter((test) => test.status === wanted).length;
      // A file that could not even be loaded holds no failed test, but it is a failure.
      const failed = count('failed') || (outcome === 'failed' ? 1 : 0);
      files.set(name, { passed: count('passed'), failed });
    }
  } catch {
    console.error('The test run left no result.');
  }
  rmSync(folder, { recursive: true, force: true });
  return { files, isSound: status === 0 };
}

const failedFiles = (files) => [...files].filter(([, { failed }]) => failed > 0).map(([name]) => name);

const { files, isSound } = runTests(...process.argv.slice(2));
let unexplained = !isSound && failedFiles(files).length === 0;
// Journeys press keys in a real window, and a machine that is busy with all tests may swallow one. Few that failed
// are tried once more by themselves: a real fault fails again.
const again = failedFiles(files);
if (again.length > 0 && again.length <= 3 && again.every((name) => /[\\/]journeys[\\/]/.test(name))) {
  console.log(`\nOnce more by themselves: ${again.map((name) => relative(root, name)).join(', ')}`);
  const second = runTests('--project', 'journeys', ...again);
  for (const name of again) files.set(name, second.files.get(name) ?? { passed: 0, failed: 1 });
  unexplained = !second.isSound && failedFiles(files).length === 0;
}

const sum = (outcome) => [...files.values()].reduce((total, file) => total + file[outcome], 0);
const failed = sum('failed') + (unexplained ? 1 : 0);
console.log(`${sum('passed')} passed, ${failed} failed`);
process.exit(failed === 0 && files.size > 0 ? 0 : 1);
