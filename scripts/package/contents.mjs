// What the packages for all systems contain: Node, and the application in the folder "resources".
import { copyFileSync, cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from '../build.mjs';
import { ensureProgram, npm, root, run } from '../ready.mjs';
import { LicenceList } from './licences.mjs';

/** Not newer, because Windows packages are tested with Wine, which can't run later versions. */
const nodeVersion = '22.24.0';

export const manifest = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
export const packageFolder = join(root, 'dist/package');

const quietly = ['--no-audit', '--no-fund', '--loglevel=error'];

export function ensureDebianPackages(...names) {
  const missing = () => names.filter((name) => !existsSync(`/usr/share/doc/${name}`)).join(' ');
  ensureProgram(() => !missing(), missing(), `Packages are made on Debian. Install there: ${missing()}`);
}

/** Downloads Node for a system from npm, and keeps it for the next package. */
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

/** Creates a folder with the application for one system, and the licences of the Debian packages in `linked`. */
export async function layOut(folder, { platform, program, linked }) {
  rmSync(folder, { recursive: true, force: true });
  const application = join(folder, 'resources/app');
  mkdirSync(application, { recursive: true });

  const licences = new LicenceList();
  await build(application, { mode: 'package', plugins: [licences.collector()] });

  // Native packages can't be bundled, so they are installed beside the host.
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
