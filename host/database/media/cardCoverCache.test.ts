import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { CoverImage } from '../../../shared/records';
import { BookCardCoverCache } from './cardCoverCache';

/** A cache for fake files. The test decides when each load ends. */
function newCache(options: { entryBudget?: number; byteBudget?: number } = {}) {
  const stamps = new Map<string, string>();
  const running = new Map<string, (cover: CoverImage) => void>();
  const loaded: string[] = [];
  const cache = new BookCardCoverCache({
    ...options,
    identify: async (path) => {
      if (path === 'gone') throw new Error('ENOENT');
      return { path, stamp: stamps.get(path) ?? '1' };
    },
    load: (path) =>
      new Promise((resolve) => {
        loaded.push(path);
        running.set(path, resolve);
      }),
  });
  const finish = async (path: string, src = path) => {
    await expect.poll(() => running.has(path)).toBe(true);
    running.get(path)?.({ src, width: 1, height: 1 });
    running.delete(path);
  };
  const read = async (path: string, src?: string) => {
    const cover = cache.read('w', path);
    await finish(path, src);
    return cover;
  };
  return { cache, stamps, loaded, finish, read };
}

test('readers of one cover share its load, and later ones its picture', async () => {
  const { cache, loaded, finish } = newCache();
  const both = [cache.read('w', 'a'), cache.read('w', 'a')];
  await finish('a');
  const [one, other] = await Promise.all(both);
  expect(one).toEqual({ src: 'a', width: 1, height: 1 });
  expect(other).toBe(one);
  expect(await cache.read('w', 'a')).toBe(one);
  expect(loaded).toEqual(['a']);
  expect(await cache.read('w', 'gone')).toBeNull();
});

test('three covers load at once, the others in the order of their requests', async () => {
  const { cache, loaded, finish } = newCache();
  const all = ['a', 'b', 'c', 'd', 'e'].map((path) => cache.read('w', path));
  await expect.poll(() => loaded).toEqual(['a', 'b', 'c']);
  await finish('b');
  await expect.poll(() => loaded).toEqual(['a', 'b', 'c', 'd']);
  for (const path of ['a', 'c', 'd', 'e']) await finish(path);
  expect((await Promise.all(all)).map((cover) => cover?.src)).toEqual(['a', 'b', 'c', 'd', 'e']);
});

test('a changed file is read anew, and not kept when it changes meanwhile', async () => {
  const { cache, stamps, loaded, finish, read } = newCache();
  await read('a', 'old');
  stamps.set('a', '2');
  const overtaken = cache.read('w', 'a');
  await expect.poll(() => loaded).toHaveLength(2);
  stamps.set('a', '3');
  await finish('a', 'half');
  expect(await overtaken).toBeNull();
  expect((await read('a', 'new'))?.src).toBe('new');
});

test('what began before a clear answers nothing and is not kept', async () => {
  const { cache, finish, read, loaded } = newCache();
  const before = cache.read('w', 'a');
  await expect.poll(() => loaded).toHaveLength(1);
  cache.clear();
  await finish('a', 'old workspace');
  expect(await before).toBeNull();
  expect((await read('a', 'new workspace'))?.src).toBe('new workspace');
});

test('the cover not seen for longest makes room', async () => {
  const { cache, loaded, read } = newCache({ entryBudget: 2, byteBudget: 10 });
  await read('a');
  await read('b');
  await cache.read('w', 'a');
  await read('c'); // removes b from the cache
  await cache.read('w', 'a');
  expect(loaded).toEqual(['a', 'b', 'c']);
  expect((await read('large', 'x'.repeat(11)))?.src).toHaveLength(11);
  await cache.read('w', 'a');
  expect(loaded).toEqual(['a', 'b', 'c', 'large']);
  await read('b', 'x'.repeat(10)); // fills the whole byte budget
  await read('a');
});

test('a real cover becomes a picture for a card', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'lorewick-'));
  const path = join(folder, 'cover.png');
  const paint = (background: string) =>
    sharp({ create: { width: 960, height: 900, channels: 3, background } }).toFile(path);
  await paint('teal');
  const cache = new BookCardCoverCache();
  const cover = await cache.read('w', path);
  expect(cover).toMatchObject({ width: 960, height: 900 });
  const shown = Buffer.from(cover?.src.split(',')[1] ?? '', 'base64');
  expect(await sharp(shown).metadata()).toMatchObject({ format: 'webp', width: 480, height: 450 });
  await paint('red');
  expect((await cache.read('w', path))?.src).not.toBe(cover?.src);
  await writeFile(path, 'no picture');
  expect(await cache.read('w', path)).toBeNull();
  expect(await cache.read('w', folder)).toBeNull();
  await rm(folder, { recursive: true });
});
