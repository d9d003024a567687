/*
 * Unpacks the three fonts of the covers from the project's packages into a folder and points
 * fontconfig to it. `offerFonts` writes the converted fonts and a settings file, and then sets an
 * environment variable for this process. It has to finish before `sharp` is first loaded, because
 * a later change of the variable would come too late.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { inflateSync } from 'node:zlib';

const FILES = [
  '@fontsource/literata/files/literata-latin-400-normal.woff',
  '@fontsource/literata/files/literata-latin-400-italic.woff',
  '@fontsource/inter/files/inter-latin-500-normal.woff',
];

/** Makes the application's fonts available for drawing covers, even if the system doesn't have them. */
export async function offerFonts(folder: string, projectFolder: string): Promise<void> {
  // Packages are looked up from the project's `package.json`, so the result doesn't depend on
  // where the built script lies.
  const { resolve } = createRequire(join(projectFolder, 'package.json'));
  await mkdir(folder, { recursive: true });
  for (const [number, file] of FILES.entries())
    await writeFile(join(folder, `${number}.ttf`), unpackWoff(await readFile(resolve(file))));
  const settings = join(folder, 'fonts.conf');
  await writeFile(
    settings,
    `<?xml version="1.0"?><fontconfig><dir>${folder}</dir><cachedir>${folder}/cache</cachedir></fontconfig>`,
  );
  process.env.FONTCONFIG_FILE = settings;
}

/** Converts a WOFF font to TrueType, because `sharp` can't read WOFF. Both have the same tables, in WOFF compressed. */
function unpackWoff(woff: Buffer): Buffer {
  // A WOFF file has a header of 44 bytes and 20 bytes for each table, TrueType has 12 and 16. The
  // three numbers after the count help readers with a binary search: with 10 tables, the largest
  // power of two is 8, so they are 128, 3 and 32.
  const count = woff.readUInt16BE(12);
  const power = Math.floor(Math.log2(count));
  const header = Buffer.alloc(12 + 16 * count);
  woff.copy(header, 0, 4, 8);
  header.writeUInt16BE(count, 4);
  header.writeUInt16BE(16 * 2 ** power, 6);
  header.writeUInt16BE(power, 8);
  header.writeUInt16BE(16 * (count - 2 ** power), 10);
  const parts: Buffer[] = [header];
  let offset = header.length;
  for (let table = 0; table < count; table++) {
    const from = 44 + 20 * table;
    const to = 12 + 16 * table;
    const [start, packed, length] = [4, 8, 12].map((at) => woff.readUInt32BE(from + at)) as [
      number,
      number,
      number,
    ];
    const stored = woff.subarray(start, start + packed);
    woff.copy(header, to, from, from + 4); // the table's name
    woff.copy(header, to + 4, from + 16, from + 20); // the table's checksum
    header.writeUInt32BE(offset, to + 8);
    header.writeUInt32BE(length, to + 12);
    // Tables have to start at a multiple of four bytes. One of 10 bytes gets 2 zeros after it, one
    // of 12 gets none. The length in the header leaves the padding out, but `offset` has to
    // include it.
    const padding = Buffer.alloc((4 - (length % 4)) % 4);
    // WOFF keeps a table as it is when compression wouldn't make it smaller. Both lengths are then
    // equal, and inflating it would fail.
    parts.push(packed < length ? inflateSync(stored) : stored, padding);
    offset += length + padding.length;
  }
  return Buffer.concat(parts);
}
