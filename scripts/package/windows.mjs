// Makes the installer for Windows.
import { createHash, createPrivateKey, sign } from 'node:crypto';
import { copyFileSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { runnerImport } from 'vite';
import { root, run } from '../ready.mjs';
import { ensureDebianPackages, iconPath, layOut, manifest, packageFolder } from './contents.mjs';

/** Creates an .ico file: a table of images, followed by the images. */
async function iconFile() {
  const { default: sharp } = await import('sharp');
  const sizes = [16, 24, 32, 48, 64, 256];
  const pictures = await Promise.all(sizes.map((size) => sharp(iconPath).resize(size).png().toBuffer()));
  const head = Buffer.from([0, 0, 1, 0, sizes.length, 0]);
  let offset = head.length + 16 * sizes.length;
  const table = pictures.map((picture, index) => {
    const entry = Buffer.alloc(16);
    entry.writeUInt8(sizes[index] % 256, 0); // in .ico files, 0 stands for 256 pixels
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

/** Writes the signed file that installed applications read before an update. Only if LOREWICK_SIGNING_KEY is set. */
async function signRelease(installer) {
  const { UPDATE_KEY } = await load('shared/identity.ts');
  const { releaseFile, requireSigned, signedText } = await load('host/safety/update/release.ts');
  const path = join(packageFolder, releaseFile);
  rmSync(path, { force: true });
  const { LOREWICK_SIGNING_KEY } = process.env;
  if (!LOREWICK_SIGNING_KEY) return;
  const content = readFileSync(installer);
  const sha512 = createHash('sha512').update(content).digest('hex');
  const unsigned = { version: manifest.version, size: content.length, sha512 };
  const key = createPrivateKey({
    key: Buffer.from(LOREWICK_SIGNING_KEY, 'base64'),
    format: 'der',
    type: 'pkcs8',
  });
  const release = { ...unsigned, signature: sign(null, signedText(unsigned), key).toString('base64') };
  requireSigned(release, UPDATE_KEY); // fails for a wrong key: no installed application would accept it
  writeFileSync(path, `${JSON.stringify(release, null, 2)}\n`);
}

const load = async (source) => (await runnerImport(join(root, source))).module;

/** Returns the path of the installer. */
export async function makePackage() {
  ensureDebianPackages('nsis', 'gcc-mingw-w64-x86-64');
  const folder = join(packageFolder, 'windows');
  const work = join(packageFolder, 'windows-parts');
  await layOut(folder, { platform: 'win32', program: 'node.exe', linked: ['nsis', 'mingw-w64-common'] });

  const { LOREWICK_CPP_RUNTIME } = process.env;
  // Windows looks for vcruntime140.dll beside the module that needs it, not beside the program.
  const keyring = join(folder, 'resources/app/node_modules/@napi-rs/keyring-win32-x64-msvc');
  if (LOREWICK_CPP_RUNTIME) copyFileSync(LOREWICK_CPP_RUNTIME, join(keyring, 'vcruntime140.dll'));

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

  const { APP_MAKER } = await load('shared/identity.ts');
  const { installerName } = await load('host/safety/update/release.ts');
  const { version } = manifest;
  const installer = join(packageFolder, installerName(version));
  const values = { VERSION: version, MAKER: APP_MAKER, FILES: folder, ICON: icon, OUTPUT: installer };
  const defines = Object.entries(values).map(([name, value]) => `-D${name}=${value}`);
  run('makensis', ['-V2', '-INPUTCHARSET', 'UTF8', ...defines, join(root, 'scripts/package/installer.nsi')]);
  for (const path of [folder, work]) rmSync(path, { recursive: true });
  await signRelease(installer);
  return installer;
}
