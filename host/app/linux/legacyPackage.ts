/*
 * Looks through the data folders for the launcher of a system-wide package and returns the version
 * from that package's manifest. The launcher and the start script must equal the known texts
 * before the manifest is read, either as a plain file or out of the .asar archive. A folder
 * without the launcher is passed over, but once a launcher is found, a mismatch behind it throws
 * instead of counting as no package.
 */
import { constants } from 'node:fs';
import type { FileHandle } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import { APP_NAME } from '../../../shared/identity';
import { DESKTOP_COMMENT } from './desktopEntry';
import { unsafe } from './installError';
import { type FileSystem, SMALL_FILE_BYTES, statusOf } from './ownFiles';
import { requireVersion } from './versionOrder';

export const LINUX_DESKTOP_NAME = 'the-lorewick.desktop';
const SCRIPT = '/usr/bin/the-lorewick';
const ARCHIVE = '/opt/the-lorewick/resources/app.asar';
/**
 * Limits the buffer that readFromArchive allocates, since the header length comes from the file
 * itself.
 */
const MAX_HEADER_BYTES = 8 * 1024 * 1024;

const launcherText = `[Desktop Entry]
Name=${APP_NAME}
Comment=${DESKTOP_COMMENT}
Exec=${SCRIPT} %U
Terminal=false
Type=Application
Icon=the-lorewick
StartupWMClass=${APP_NAME}
Categories=Office;
`;
const scriptText = '#!/bin/sh\nexec /opt/the-lorewick/the-lorewick "$@"\n';

const invalid = () => unsafe('LEGACY_PACKAGE_INVALID');

/** The version of the old package that an administrator could install for all users; null if there is none. */
export async function legacyPackageVersion(fs: FileSystem, dataDirs?: string): Promise<string | null> {
  // An unset or empty list falls back to the two usual folders. Script and archive have fixed
  // paths, so the version doesn't depend on which folder holds the launcher.
  const folders = (dataDirs || '/usr/local/share:/usr/share').split(':').filter((path) => isAbsolute(path));
  let version: string | null = null;
  for (const folder of folders) {
    const launcher = join(folder, 'applications', LINUX_DESKTOP_NAME);
    const status = await statusOf(fs, launcher);
    if (!status) continue;
    if (!status.isFile() || status.size > SMALL_FILE_BYTES) throw invalid();
    const isOurs =
      (await fs.readFile(launcher, 'utf8')) === launcherText &&
      (await fs.readFile(SCRIPT, 'utf8')) === scriptText;
    if (!isOurs) throw unsafe('LEGACY_SYSTEM_IDENTITY_MISMATCH');
    version = versionIn(await readManifest(fs));
  }
  return version;
}

function versionIn(manifest: string): string {
  // A manifest of "null" is valid JSON; the empty object lets it fail the check below instead of
  // breaking the destructuring.
  const { name, desktopName, version } = JSON.parse(manifest) ?? {};
  if (name !== 'the-lorewick' || desktopName !== LINUX_DESKTOP_NAME || typeof version !== 'string')
    throw invalid();
  requireVersion(version);
  return version;
}

async function readManifest(fs: FileSystem): Promise<string> {
  const path = join(ARCHIVE, 'package.json');
  // If the archive is a regular file, a path through it gives ENOTDIR, so the packed form is tried
  // next. With ENOENT it is tried too, and opening it then reports a missing archive.
  const status = await fs.lstat(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOTDIR' || error.code === 'ENOENT') return null;
    throw error;
  });
  if (!status) return readFromArchive(fs);
  if (!status.isFile() || status.size < 1 || status.size > SMALL_FILE_BYTES) throw invalid();
  return fs.readFile(path, 'utf8');
}

/** Reads "package.json" from an .asar archive: the header's length, the header with a JSON index, then the files. */
async function readFromArchive(fs: FileSystem): Promise<string> {
  // O_NOFOLLOW makes the opening fail if the archive's own name is a symbolic link. Size and
  // content then come from the same open file.
  const archive = await fs.open(ARCHIVE, constants.O_RDONLY | constants.O_NOFOLLOW);
  try {
    const { size } = await archive.stat();
    const headerLength = (await readAt(archive, 0, 8)).readUInt32LE(4);
    // The header must hold at least the 8 bytes before its JSON index, and must end within the
    // file.
    if (headerLength < 8 || headerLength > MAX_HEADER_BYTES || headerLength + 8 > size) throw invalid();
    const header = await readAt(archive, 8, headerLength);
    const indexLength = header.readUInt32LE(4);
    if (indexLength > headerLength - 8) throw invalid();
    const index = JSON.parse(header.toString('utf8', 8, 8 + indexLength));
    const entry = index?.files?.['package.json'];
    // The offset may be text or a number; anything but plain digits becomes NaN, which fails the
    // safe integer test below.
    const offset = /^\d+$/.test(String(entry?.offset)) ? Number(entry.offset) : Number.NaN;
    const length = entry?.size;
    // With a header length of 100, an offset of 3 and a size of 80, the entry starts at byte 111,
    // so the archive needs at least 191 bytes.
    const isPlaced =
      Number.isSafeInteger(offset) &&
      Number.isInteger(length) &&
      length >= 1 &&
      length <= SMALL_FILE_BYTES &&
      8 + headerLength + offset + length <= size;
    if (!isPlaced) throw invalid();
    return (await readAt(archive, 8 + headerLength + offset, length)).toString('utf8');
  } finally {
    await archive.close();
  }
}

async function readAt(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position);
  // The buffer starts out filled with zeros, so a short read would otherwise pass them on as
  // content.
  if (bytesRead !== length) throw invalid();
  return buffer;
}
