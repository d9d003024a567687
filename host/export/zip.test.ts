import { execFileSync } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { buildZipArchive, crc32, writeZipArchive } from './zip';

const folder = await mkdtemp(join(tmpdir(), 'lorewick-'));
afterAll(() => rm(folder, { recursive: true }));

const python = (script: string, path: string) =>
  JSON.parse(execFileSync('python3', ['-c', script, path], { encoding: 'utf8' }));

test('another program reads the archive back, name for name', async () => {
  const path = join(folder, 'book.epub');
  const text = 'Once a month the sea shows a road. '.repeat(500);
  await writeZipArchive(path, [
    { path: 'mimetype', data: Buffer.from('application/epub+zip'), compression: 'store' },
    { path: 'κείμενο/ένα.txt', data: Buffer.from(text), compression: 'deflate' },
    { path: 'empty', data: Buffer.alloc(0), compression: 'deflate' },
  ]);
  const bytes = await readFile(path);
  expect(bytes.toString('latin1', 30, 58)).toBe('mimetypeapplication/epub+zip');
  const read = `import json, sys, zipfile
archive = zipfile.ZipFile(sys.argv[1])
print(json.dumps([archive.testzip(), [[i.filename.encode('cp437').decode(), i.file_size, i.compress_size,
  i.compress_type] for i in archive.infolist()], archive.read(archive.namelist()[1]).decode()]))`;
  const [damaged, entries, read2] = python(read, path);
  expect(damaged).toBeNull();
  expect(read2).toBe(text);
  expect(entries).toEqual([
    ['mimetype', 20, 20, 0],
    ['κείμενο/ένα.txt', text.length, expect.any(Number), 8],
    ['empty', 0, 2, 8],
  ]);
});

test('an empty archive is its end record; what does not fit is refused, and the old file stays', async () => {
  expect(crc32(Buffer.from('123456789'))).toBe(0xcbf43926);
  expect(buildZipArchive([])).toEqual(Buffer.concat([Buffer.from('PK\x05\x06'), Buffer.alloc(18)]));
  const path = join(folder, 'kept.zip');
  await writeFile(path, 'old');
  const entry = { path: 'a'.repeat(65_536), data: Buffer.alloc(1), compression: 'store' } as const;
  await expect(writeZipArchive(path, [entry])).rejects.toThrow('so long a name');
  expect(await readFile(path, 'utf8')).toBe('old');
});
