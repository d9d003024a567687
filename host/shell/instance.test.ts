import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, realpathSync, rmSync, statSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { claimFolder } from './instance';

test('a second start waits for a first one that is ending, and leaves to one that comes forward', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorewick-claim-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const answers = [false, false, true];
  const callers: string[] = [];
  const onCall = (version: string) => {
    callers.push(version);
    return answers[callers.length - 1] as boolean;
  };
  expect(await claimFolder(folder, '1.9.0', onCall)).toBe(true);
  expect(await claimFolder(folder, '1.10.0', () => true)).toBe(false);
  expect(callers).toEqual(['1.10.0', '1.10.0', '1.10.0']);
});

test('many starts after a crash leave one host', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorewick-claim-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const script = `require('net').createServer().listen(process.argv[1], () => process.kill(process.pid, 'SIGKILL'))`;
  spawnSync(process.execPath, ['-e', script, join(folder, 'instance.sock')]);
  const claims = await Promise.all(Array.from({ length: 8 }, () => claimFolder(folder, '1.0', () => true)));
  expect(claims.filter(Boolean)).toHaveLength(1);
  expect(statSync(folder).mode & 0o77).toBe(0);
});

test.runIf(process.platform === 'linux')(
  'a start also waits for the end of an earlier version that listens elsewhere',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'lorewick-claim-'));
    onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
    const id = createHash('sha256').update(realpathSync(folder)).digest('hex').slice(0, 16);
    let calls = 0;
    const earlier = createServer((caller) => {
      caller.once('data', () => caller.end('ending'));
      calls += 1;
      if (calls === 3) earlier.close();
    }).listen(join(tmpdir(), `lorewick-${id}.sock`));
    await once(earlier, 'listening');
    expect(await claimFolder(folder, '1.0', () => true)).toBe(true);
    expect(earlier.listening).toBe(false);
  },
);

test.runIf(process.platform === 'linux')(
  'nobody else can take the address of a folder with a long name',
  async () => {
    const top = mkdtempSync(join(tmpdir(), 'lorewick-claim-'));
    onTestFinished(() => rmSync(top, { recursive: true, force: true }));
    const folder = join(top, 'a'.repeat(200));
    expect(await claimFolder(folder, '1.0', () => true)).toBe(true);
    expect(readdirSync(folder)).toEqual(['instance.sock']);
    expect(await claimFolder(folder, '1.0', () => true)).toBe(false);
  },
);
