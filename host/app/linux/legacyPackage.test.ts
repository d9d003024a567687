/*
 * Runs legacyPackageVersion on a pretend computer. The files of a row are written below a
 * temporary folder, and a small file system object puts that folder in front of the absolute paths
 * that the code asks for, so fixed system paths can be tested without touching the real ones. A
 * row expects a version, null, or the reason of an error.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import * as fs from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { legacyPackageVersion } from './legacyPackage';
import type { FileSystem } from './ownFiles';

const LAUNCHER = '/usr/share/applications/the-lorewick.desktop';
const ARCHIVE = '/opt/the-lorewick/resources/app.asar';
const manifest = JSON.stringify({
  name: 'the-lorewick',
  desktopName: 'the-lorewick.desktop',
  version: '0.1.9',
});

/** An .asar archive: a header with the position of each file, then the files. */
function archiveOf(text: string, offset: string | number = '3'): Buffer {
  // The default offset of 3 skips the three dots that stand before the text, which shows that the
  // reader counts from the end of the header.
  const index = Buffer.from(JSON.stringify({ files: { 'package.json': { size: text.length, offset } } }));
  const prefix = Buffer.alloc(16);
  // The number at byte 4 counts all of the header after the first 8 bytes: 8 more bytes of prefix,
  // then the index. The index length at byte 12 is at byte 4 of the header as readFromArchive sees
  // it.
  prefix.writeUInt32LE(8 + index.length, 4);
  prefix.writeUInt32LE(index.length, 12);
  return Buffer.concat([prefix, index, Buffer.from(`...${text}`)]);
}

/** The files of the old package, on a computer where an administrator has installed it. */
const installed = {
  [LAUNCHER]: `[Desktop Entry]
Name=The Lorewick
Comment=The Lorewick - local-first writing workspace for macOS, Windows, and Linux.
Exec=/usr/bin/the-lorewick %U
Terminal=false
Type=Application
Icon=the-lorewick
StartupWMClass=The Lorewick
Categories=Office;
`,
  '/usr/bin/the-lorewick': '#!/bin/sh\nexec /opt/the-lorewick/the-lorewick "$@"\n',
  [ARCHIVE]: archiveOf(manifest),
};

// In the row with the cut archive, offset 900 lies far beyond the end of the small file, so the
// range check refuses it before anything is read there.
test.each<[string, Record<string, string | Buffer>, string | null]>([
  ['nothing', {}, null],
  ['a package', installed, '0.1.9'],
  ['an unpacked package', { ...installed, [ARCHIVE]: '', [`${ARCHIVE}/package.json`]: manifest }, '0.1.9'],
  ['another launcher', { ...installed, [LAUNCHER]: 'x' }, 'LEGACY_SYSTEM_IDENTITY_MISMATCH'],
  [
    'another package',
    { ...installed, [ARCHIVE]: archiveOf('{"name":"x","version":"1.0.0"}') },
    'LEGACY_PACKAGE_INVALID',
  ],
  ['a cut archive', { ...installed, [ARCHIVE]: archiveOf(manifest, 900) }, 'LEGACY_PACKAGE_INVALID'],
])('a computer with %s', async (_, files, expected) => {
  const root = mkdtempSync(join(tmpdir(), 'lorewick-root-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  for (const [path, content] of Object.entries(files)) {
    // Empty content means that the file is absent. The unpacked package needs this, because a
    // folder takes the place of the archive under the same name.
    if (content.length === 0) continue;
    mkdirSync(dirname(root + path), { recursive: true });
    writeFileSync(root + path, content);
  }
  const computer = {
    lstat: (path: string) => fs.lstat(root + path),
    open: (path: string, flags: number) => fs.open(root + path, flags),
    readFile: (path: string, encoding: 'utf8') => fs.readFile(root + path, encoding),
  } as unknown as FileSystem;
  const found = await legacyPackageVersion(computer).catch((error) => error.reason ?? error.message);
  expect(found).toBe(expected);
});
