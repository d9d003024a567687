// The installer for Windows.
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { ensureProgram, root, run } from '../ready.mjs';
import { iconPath, layOut, manifest, packageFolder } from './contents.mjs';

export const installerPath = join(packageFolder, `The-Lorewick-${manifest.version}-windows-x64.exe`);

/** An icon file is a table of pictures, followed by these. */
async function iconFile() {
  const { default: sharp } = await import('sharp');
  const sizes = [16, 24, 32, 48, 64, 256];
  const pictures = await Promise.all(sizes.map((size) => sharp(iconPath).resize(size).png().toBuffer()));
  const head = Buffer.from([0, 0, 1, 0, sizes.length, 0]);
  let offset = head.length + 16 * sizes.length;
  const table = pictures.map((picture, index) => {
    const entry = Buffer.alloc(16);
    entry.writeUInt8(sizes[index] % 256, 0); // 0 stands for 256
    entry.writeUInt8(sizes[index] % 256, 1);
    entry.writeUInt16LE(1, 4);
    entry.writeUInt16LE(32, 6);
    entry.writeUInt32LE(picture.length, 8);
    entry.writeUInt32LE(offset, 12);
    offset += picture.length;
    return entry;
  });
  return Buffer.concat([head, ...table, ...pictures]);
}

export async function packageForWindows() {
  for (const name of ['nsis', 'gcc-mingw-w64-x86-64'])
    ensureProgram(
      () => existsSync(`/usr/share/doc/${name}`),
      name,
      `The installer is built with Debian's package "${name}".`,
    );
  const folder = join(packageFolder, 'windows');
  const work = join(packageFolder, 'windows-parts');
  await layOut(folder, { platform: 'win32', program: 'node.exe', linked: ['nsis', 'mingw-w64-common'] });

  mkdirSync(work, { recursive: true });
  const icon = join(work, 'icon.ico');
  const resource = join(work, 'launcher.rc');
  writeFileSync(icon, await iconFile());
  writeFileSync(resource, `1 ICON "${icon}"\n`);
  run('x86_64-w64-mingw32-windres', [resource, `${resource}.o`]);
  const launcher = [join(root, 'scripts/package/launcher.c'), `${resource}.o`];
  const program = join(folder, 'The Lorewick.exe');
  run('x86_64-w64-mingw32-gcc', [
    '-Os',
    '-s',
    '-municode',
    '-mwindows',
    '-o',
    program,
    ...launcher,
    '-lshlwapi',
  ]);

  const { APP_MAKER } = await (await import('vite'))
    .runnerImport(join(root, 'shared/identity.ts'))
    .then(({ module }) => module);
  const values = {
    VERSION: manifest.version,
    MAKER: APP_MAKER,
    FILES: folder,
    ICON: icon,
    OUTPUT: installerPath,
  };
  const defines = Object.entries(values).map(([name, value]) => `-D${name}=${value}`);
  run('makensis', ['-V2', '-INPUTCHARSET', 'UTF8', ...defines, join(root, 'scripts/package/installer.nsi')]);
  for (const path of [folder, work]) rmSync(path, { recursive: true });
}
