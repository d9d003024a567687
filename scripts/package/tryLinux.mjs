// Tests this version's AppImage in dist/package: opens it, lets it install itself, and opens the installed copy.
import { strict as assert } from 'node:assert';
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import {
  chownSync,
  copyFileSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import puppeteer from 'puppeteer-core';
import { ensureBrowser, ensureBuild, ensureProgram } from '../ready.mjs';
import { imagePath } from './linux.mjs';

await ensureBuild();
const browser = await ensureBrowser();
ensureProgram(
  () => spawnSync('Xvfb', ['-help']).error === undefined,
  'xvfb',
  'The AppImage is tried on a screen of "Xvfb": install it.',
);

/** As root, the application can't be installed, and the browser has no sandbox: then another user runs the test. */
const author = process.getuid() === 0 ? { uid: 65534, gid: 65534 } : {};
const home = mkdtempSync(join(tmpdir(), 'lorewick-package-'));
const downloaded = join(home, 'The-Lorewick.AppImage');
copyFileSync(imagePath, downloaded);
if (author.uid) for (const path of [home, downloaded]) chownSync(path, author.uid, author.gid);
// The packaged application ignores LOREWICK_DEVTOOLS_PORT, so this script adds the option to the browser's command.
const openBrowser = join(home, 'browser');
writeFileSync(openBrowser, `#!/bin/sh\nexec "${browser}" "$@" --remote-debugging-port=0\n`, { mode: 0o755 });

async function open(program, use) {
  const application = spawn(program, { ...author, env, cwd: '/', stdio: ['ignore', 'pipe', 'pipe'] });
  let errors = '';
  application.stderr.on('data', (text) => {
    errors += text;
    process.stderr.write(text);
  });
  const ended = once(application, 'exit');
  const [text] = await Promise.race([once(application.stdout, 'data'), ended]);
  assert.equal(String(text).trim(), 'ready');
  await use?.();
  // Simulates a logout: all processes get SIGTERM, but the AppImage must stay mounted until the application has saved.
  const children = readFileSync(`/proc/${application.pid}/task/${application.pid}/children`, 'utf8');
  for (const pid of [...children.trim().split(' '), application.pid]) process.kill(Number(pid), 'SIGTERM');
  assert.deepEqual(await ended, [0, null]);
  assert.equal(errors, '', 'The application reported an error.');
  // The AppImage removes its mount point a moment after the application has ended.
  for (let left = 50; readdirSync(home).some((name) => name.startsWith('.mount')); left--) {
    assert.ok(left > 0, 'The AppImage left its files behind.');
    await wait(100);
  }
}

async function install() {
  const profile = join(home, '.config/The Lorewick/browser');
  const [port] = readFileSync(join(profile, 'DevToolsActivePort'), 'utf8').split('\n');
  const connection = await puppeteer.connect({ browserURL: `http://127.0.0.1:${port}` });
  const [page] = await connection.pages();
  await page.locator('::-p-aria([name="Install"][role="button"])').click();
  await page.waitForSelector('::-p-text(The Lorewick is ready.)');
  await connection.disconnect();
}

const screen = spawn('Xvfb', ['-displayfd', '1'], { stdio: ['ignore', 'pipe', 'ignore'] });
const env = { PATH: process.env.PATH, HOME: home, TMPDIR: home, LOREWICK_BROWSER: openBrowser, CI: 'true' };
try {
  const [display] = await once(screen.stdout, 'data');
  env.DISPLAY = `:${display}`.trim();
  await open(downloaded, install);
  const launcher = readFileSync(join(home, '.local/share/applications/the-lorewick.desktop'), 'utf8');
  const [, installed] = /^Exec="(.+)" --/m.exec(launcher);
  assert.notEqual(installed, downloaded);
  await open(installed);
  console.log(`${imagePath} installs itself, opens and ends.`);
} finally {
  screen.kill();
  rmSync(home, { recursive: true, force: true });
}
