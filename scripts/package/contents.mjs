// What every package holds: Node, and beside it "resources" with the application.
import { copyFileSync, cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from '../build.mjs';
import { ensureProgram, npm, root, run } from '../ready.mjs';
import { LicenceList } from './licences.mjs';

/** Wine, in which Windows packages are tried, runs no newer line. */
const nodeVersion = '22.24.0';

export const manifest = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
export const packageFolder = join(root, 'dist/package');

const quietly = ['--no-audit', '--no-fund', '--loglevel=error'];

export function ensureDebianPackages(...names) {
  const missing = () => names.filter((name) => !existsSync(`/usr/share/doc/${name}`)).join(' ');
  ensureProgram(() => !missing(), missing(), `Packages are made on Debian. Install there: ${missing()}`);
}

/** Node for another system as npm keeps it. It stays for the next package. */
function fetchNode(platform) {
  const name = `node-${platform === 'win32' ? 'win' : platform}-x64`;
  const folder = join(packageFolder, `node-${nodeVersion}`);
  const found = join(folder, 'node_modules', name);
  if (!existsSync(found)) {
    mkdirSync(folder, { recursive: true });
    run(npm, ['install', '--force', ...quietly, `--prefix=${folder}`, `${name}@${nodeVersion}`]);
  }
  return found;
}

/** Lays out the application for one system. `linked` names Debian packages whose code is part of its programs. */
export async function layOut(folder, { platform, program, linked }) {
  rmSync(folder, { recursive: true, force: true });
  const application = join(folder, 'resources/app');
  mkdirSync(application, { recursive: true });

  const licences = new LicenceList();
  await build(application, { mode: 'package', plugins: [licences.collector()] });

  // Only the packages that are programs of their own lie beside the host.
  for (const file of ['package.json', 'package-lock.json'])
    copyFileSync(join(root, file), join(application, file));
  const system = [`--os=${platform}`, '--cpu=x64', '--libc=glibc'];
  run(npm, ['ci', '--omit=dev', '--ignore-scripts', ...system, ...quietly], { cwd: application });
  licences.addFolder(join(application, 'node_modules'));
  rmSync(join(application, 'package-lock.json'));
  const { version } = manifest;
  writeFileSync(
    join(application, 'package.json'),
    JSON.stringify({ name: 'the-lorewick', version, type: 'module' }),
  );

  const node = fetchNode(platform);
  cpSync(join(node, 'bin', platform === 'win32' ? 'node.exe' : 'node'), join(folder, program));
  licences.addPackage(node);
  for (const name of linked) licences.addDebian(name);
  writeFileSync(join(folder, 'LICENSES.md'), licences.text());
}

export const iconPath = join(root, 'host/app/linux/the-lorewick-linux-icon.png');
