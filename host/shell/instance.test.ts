import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { claimFolder } from './instance';

test('a second start waits for a first one that is ending, and leaves to one that comes forward', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorewick-claim-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const answers = [false, false, true];
  expect(await claimFolder(folder, () => answers.shift() as boolean)).toBe(true);
  expect(await claimFolder(folder, () => true)).toBe(false);
  expect(answers).toEqual([]);
});
