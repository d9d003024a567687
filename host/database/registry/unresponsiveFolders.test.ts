import { mkdir, mkdtemp, readdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { existsWithoutHanging, isResponsive, probeFolders } from './unresponsiveFolders';

const drive = vi.hoisted(() => new EventTarget());
vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof import('node:fs/promises')>();
  const hangs = (path: string) => path.endsWith('drive-that-is-off');
  return {
    ...real,
    readdir: vi.fn((path: string) =>
      hangs(path) ? new Promise((wake) => drive.addEventListener('on', wake)) : real.readdir(path),
    ),
  };
});

test('a drive that does not answer is asked once, and holds up none of the others', async () => {
  const off = join(await mkdtemp(join(tmpdir(), 'lorewick-')), 'drive-that-is-off');
  await mkdir(off);
  await probeFolders([off, import.meta.dirname, '/no/such/folder']);
  expect(existsWithoutHanging(off)).toBe(false);
  expect(existsWithoutHanging(import.meta.filename)).toBe(true);
  expect([await isResponsive('/no/such/folder'), await isResponsive(off)]).toEqual([true, false]);
  expect(readdir).toHaveBeenCalledOnce(); // the other folders were probed in worker threads, without this mock
  drive.dispatchEvent(new Event('on'));
  expect(await isResponsive(off, 5000)).toBe(true);
  expect(existsWithoutHanging(off)).toBe(true);
});
