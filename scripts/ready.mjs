// Prepares what commands need: packages, a build, a browser. Prints to standard error, not into the command's output.
import { spawnSync } from 'node:child_process';
import { existsSync, lstatSync, readdirSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));
export const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';

/** Runs a command and waits for its end. If it fails, this process ends too. */
export function run(command, args, options = {}) {
  // On Windows, .cmd scripts only start through a shell, which takes the command as one text.
  const shell = command.endsWith('.cmd');
  const [program, rest] = shell ? [[command, ...args].join(' '), []] : [command, args];
  const { status, error } = spawnSync(program, rest, {
    cwd: root,
    stdio: ['ignore', 2, 2],
    shell,
    ...options,
  });
  if (error) console.error(`${command} could not be started: ${error.message}`);
  if (status !== 0) process.exit(status ?? 1);
}

/** Installs the npm packages if they are missing or older than package-lock.json. */
export function ensurePackages() {
  const packages = join(root, 'node_modules');
  // A symbolic link leads to another checkout's packages, which `npm ci` would delete.
  if (lstatSync(packages, { throwIfNoEntry: false })?.isSymbolicLink()) return;
  const installed = join(packages, '.package-lock.json');
  if (
    existsSync(installed) &&
    statSync(installed).mtimeMs >= statSync(join(root, 'package-lock.json')).mtimeMs
  )
    return;
  console.error('Installing packages ...');
  run(npm, ['ci', '--no-audit', '--no-fund']);
}

function newest(path) {
  const entry = statSync(path);
  if (!entry.isDirectory()) return entry.mtimeMs;
  return Math.max(entry.mtimeMs, ...readdirSync(path).map((name) => newest(join(path, name))));
}

/** Builds the application if there is no build, or one that is older than a source. */
export async function ensureBuild() {
  const built = ['dist/host', 'dist/bridge', 'dist/interface'].map((folder) => join(root, folder));
  const sources = [
    'host',
    'interface',
    'shared',
    'package.json',
    'vite.config.ts',
    'vite.bridge.config.ts',
    'vite.host.config.ts',
  ];
  if (built.every(existsSync)) {
    const oldest = Math.min(...built.map((folder) => statSync(folder).mtimeMs));
    if (sources.every((source) => newest(join(root, source)) < oldest)) return;
  }
  const { buildOrExit } = await import('./build.mjs');
  await buildOrExit(join(root, 'dist'));
}

/** Makes sure that a program is installed. Root on Debian gets it automatically; others read what to install. */
export function ensureProgram(isThere, debianPackages, sentence) {
  if (isThere()) return;
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    console.error(`Installing ${debianPackages} ...`);
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    run('apt-get', ['update', '-qq'], { env });
    run('apt-get', ['install', '-y', '-qq', ...debianPackages.split(' ')], { env });
    if (isThere()) return;
  }
  console.error(sentence);
  process.exit(1);
}

/** Returns the path of the browser. Needs the host's build in the folder `built`: its code finds browsers. */
export async function ensureBrowser(built = join(root, 'dist')) {
  const { findBrowser, noBrowserText } = await import(pathToFileURL(join(built, 'host/browser.js')).href);
  const sentence = `${noBrowserText} LOREWICK_BROWSER may name its program.`;
  ensureProgram(() => findBrowser() !== null, 'chromium', sentence);
  return findBrowser();
}
