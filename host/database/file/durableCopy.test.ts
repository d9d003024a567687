import { mkdtempSync, readdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { copyDurably, copyUnchecked } from './durableCopy';

const openFiles = () =>
  readdirSync('/proc/self/fd').flatMap((number) => {
    try {
      return readlinkSync(`/proc/self/fd/${number}`);
    } catch {
      return []; // the folder's own, which is closed by now
    }
  });

test.for([copyDurably, copyUnchecked])('%o replaces no file, and then leaves none open', async (copy) => {
  const folder = mkdtempSync(join(tmpdir(), 'lorewick-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [from, to] = [join(folder, 'from'), join(folder, 'to')];
  writeFileSync(from, 'new');
  writeFileSync(to, 'old');
  await expect(copy(from, to)).rejects.toThrow('EEXIST');
  expect(readFileSync(to, 'utf8')).toBe('old');
  expect(openFiles()).not.toContain(from);
});
