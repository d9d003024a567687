// Makes the AppImage: a single file that mounts its own contents and starts the application.
import { chmodSync, copyFileSync, cpSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { root, run } from '../ready.mjs';
import { ensureDebianPackages, iconPath, layOut, manifest, packageFolder } from './contents.mjs';

const linked = ['libsquashfuse-dev', 'libfuse3-dev', 'libzstd-dev', 'libc6-dev'];

const appRun = `#!/bin/sh
exec "$APPDIR/the-lorewick" "$APPDIR/resources/app/host/main.js" "$@"
`;

const launcher = `[Desktop Entry]
Type=Application
Name=The Lorewick
Exec=AppRun
Icon=the-lorewick
StartupWMClass=The Lorewick
Categories=Office;
`;

export const imagePath = join(packageFolder, `The-Lorewick-${manifest.version}-linux-x86_64.AppImage`);

/** Returns the path of the AppImage. */
export async function makePackage() {
  ensureDebianPackages('gcc', 'binutils', 'squashfs-tools', ...linked);
  const folder = join(packageFolder, 'linux');
  await layOut(folder, { platform: 'linux', program: 'the-lorewick', linked });
  run('strip', [join(folder, 'the-lorewick')]);
  writeFileSync(join(folder, 'AppRun'), appRun);
  chmodSync(join(folder, 'AppRun'), 0o755);
  writeFileSync(join(folder, 'the-lorewick.desktop'), launcher);
  for (const name of ['.DirIcon', 'the-lorewick.png', 'resources/linux/the-lorewick.png'])
    cpSync(iconPath, join(folder, name));
  const source = join(root, 'scripts/package/runtime.c');
  copyFileSync(source, join(folder, 'runtime.c')); // users can link this source with another version of libfuse

  const runtime = join(packageFolder, 'runtime');
  const libraries = ['squashfuse_ll', 'squashfuse', 'fuse3', 'zstd'].map((name) => `-l${name}`);
  run('gcc', ['-Os', '-s', '-static', '-Wl,--no-warnings', '-o', runtime, source, ...libraries]);
  const files = join(packageFolder, 'files.squashfs');
  rmSync(files, { force: true });
  // Small blocks, because a start only reads small parts of many files.
  const compression = ['-comp', 'zstd', '-Xcompression-level', '19', '-b', '32K'];
  run('mksquashfs', [folder, files, ...compression, '-all-root', '-no-xattrs', '-quiet', '-no-progress']);

  const program = readFileSync(runtime);
  program.write('AI\x02', 8, 'latin1'); // the signature of AppImages
  writeFileSync(imagePath, Buffer.concat([program, readFileSync(files)]), { mode: 0o755 });
  for (const path of [folder, runtime, files]) rmSync(path, { recursive: true });
  return imagePath;
}
