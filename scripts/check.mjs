// `npm run check`: types, lint rules, formatting, file names and the direction of imports. It reports all errors.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { namesThatCollide } from './names.mjs';
import { ensurePackages, root } from './ready.mjs';
import { importsThatLeadUp } from './rooms.mjs';

ensurePackages();
const checks = [
  ...['shared', 'host', 'interface', 'journeys'].map((project) => ['typescript/bin/tsc', '-p', project]),
  ['@biomejs/biome/bin/biome', 'check', '.'],
];
const failed = checks.filter(([program, ...args]) => {
  const command = [join(root, 'node_modules', program), ...args];
  return (
    spawnSync(process.execPath, command, { cwd: root, stdio: ['ignore', 'inherit', 'inherit'] }).status !== 0
  );
});
for (const [program, ...args] of failed) console.error(`Failed: ${program.split('/')[0]} ${args.join(' ')}`);
const faults = [
  ...namesThatCollide().map((pair) => `The same name on Windows and on a Mac: ${pair}`),
  ...importsThatLeadUp().map((found) => `A room knows the rooms below it and none above: ${found}`),
];
for (const fault of faults) console.error(fault);
process.exit(failed.length + faults.length === 0 ? 0 : 1);
