import { inflateRawSync } from 'node:zlib';

/** The text of the longest novels takes a tenth of it, with all that a word processor writes around. */
const LARGEST_ENTRY = 256 * 2 ** 20;

const DIRECTORY_END = 0x06054b50;
const DIRECTORY_ENTRY = 0x02014b50;

/**
 * Fails for a file that is no ZIP archive, and for one with an entry that would fill the memory once it is unpacked:
 * a few kilobytes can hold gigabytes. The sizes that an archive states may be wrong, so each entry is tried.
 */
export function requireReadableZip(archive: Buffer): void {
  const end = findDirectoryEnd(archive);
  const count = archive.readUInt16LE(end + 10);
  let at = archive.readUInt32LE(end + 16);
  for (let entry = 0; entry < count; entry++) {
    if (archive.readUInt32LE(at) !== DIRECTORY_ENTRY) throw new Error('The archive is damaged.');
    const isDeflated = archive.readUInt16LE(at + 10) === 8;
    if (isDeflated)
      inflateRawSync(packedData(archive, archive.readUInt32LE(at + 42), archive.readUInt32LE(at + 20)), {
        maxOutputLength: LARGEST_ENTRY,
      });
    // Its name, further fields and a comment follow.
    at += 46 + archive.readUInt16LE(at + 28) + archive.readUInt16LE(at + 30) + archive.readUInt16LE(at + 32);
  }
}

function findDirectoryEnd(archive: Buffer): number {
  // Only a comment of at most 64 KB may follow it.
  for (let at = archive.length - 22; at >= Math.max(0, archive.length - 22 - 0xffff); at--) {
    if (archive.readUInt32LE(at) === DIRECTORY_END) return at;
  }
  throw new Error('The file is no archive.');
}

function packedData(archive: Buffer, start: number, size: number): Buffer {
  const data = start + 30 + archive.readUInt16LE(start + 26) + archive.readUInt16LE(start + 28);
  return archive.subarray(data, data + size);
}
