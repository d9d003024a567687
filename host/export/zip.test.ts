import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import JSZip from 'jszip';
import { afterAll, expect, test } from 'vitest';
import { crc32, writeZipArchive } from './zip';

const folder = await mkdtemp(join(tmpdir(), 'lorewick-'));
afterAll(() => rm(folder, { recursive: true }));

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
  const decodeFileName = (name: unknown) => Buffer.from(name as Uint8Array).toString();
  const archive = await JSZip.loadAsync(bytes, { checkCRC32: true, decodeFileName });
  expect(Object.keys(archive.files)).toEqual(['mimetype', 'κείμενο/ένα.txt', 'empty']);
  expect(await archive.file('κείμενο/ένα.txt')?.async('text')).toBe(text);
  expect(bytes.length).toBeLessThan(text.length / 10);
});

test('an empty archive is its end record; what does not fit is refused, and the old file stays', async () => {
  expect(crc32(Buffer.from('123456789'))).toBe(0xcbf43926);
  const path = join(folder, 'kept.zip');
  await writeZipArchive(path, []);
  expect(await readFile(path)).toEqual(Buffer.concat([Buffer.from('PK\x05\x06'), Buffer.alloc(18)]));
  await writeFile(path, 'old');
  const entry = { path: 'a'.repeat(65_536), data: Buffer.alloc(1), compression: 'store' } as const;
  await expect(writeZipArchive(path, [entry])).rejects.toThrow('so long a name');
  expect(await readFile(path, 'utf8')).toBe('old');
});
