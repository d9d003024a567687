import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, realpathSync, rmSync, statSync } from 'node:fs';
import { connect, createServer, Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { claimFolder } from './instance';

vi.mock('node:net', async (importOriginal) => {
  const original = await importOriginal<typeof import('node:net')>();
  return { ...original, connect: vi.fn(original.connect) };
});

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

test('of several starts that see a host end, only one takes its place', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorewick-claim-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const next = createServer((caller) => {
    caller.once('data', () => setTimeout(() => caller.end('here'), 300)); // it is busy with its start
  });
  onTestFinished(() => void next.close());
  const address = join(folder, 'instance.sock');
  const last = createServer().listen(address);
  await once(last, 'listening');
  await wait(20); // some disks count time in steps of several milliseconds
  vi.mocked(connect).mockImplementationOnce(() => {
    const call = new Socket();
    last.close(() => next.listen(address, () => call.destroy(new Error('The last host has ended.'))));
    return call;
  });
  const second = claimFolder(folder, '1.0', () => true);
  await once(next, 'listening');
  await wait(50);
  expect(await Promise.all([second, claimFolder(folder, '1.0', () => true)])).toEqual([false, false]);
});

test('a second start leaves the folder to a first one that has its socket, but does not listen there yet', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorewick-claim-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  expect(await claimFolder(folder, '1.0', () => true)).toBe(true);
  const refuse = () => new Socket().destroy(new Error('Nobody listens there.'));
  vi.mocked(connect).mockImplementationOnce(refuse).mockImplementationOnce(refuse);
  expect(await claimFolder(folder, '1.0', () => true)).toBe(false);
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
