// Opens the newest AppImage in dist/package as an ordinary author does, and ends it again.
import { strict as assert } from 'node:assert';
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ensureBrowser, ensureBuild, ensureProgram } from '../ready.mjs';
import { imagePath } from './linux.mjs';

await ensureBuild();
await ensureBrowser();
ensureProgram(
  () => spawnSync('Xvfb', ['-help']).error === undefined,
  'xvfb',
  'The AppImage is tried on a screen of "Xvfb": install it.',
);

/** The administrator may neither install the application nor use the browser's sandbox. */
const author = process.getuid() === 0 ? { uid: 65534, gid: 65534 } : {};
const home = mkdtempSync(join(tmpdir(), 'lorewick-package-'));
if (author.uid) spawnSync('chown', [`${author.uid}:${author.gid}`, home]);
const screen = spawn('Xvfb', ['-displayfd', '1'], { stdio: ['ignore', 'pipe', 'ignore'] });
try {
  const [display] = await once(screen.stdout, 'data');
  const env = { PATH: process.env.PATH, HOME: home, TMPDIR: home, DISPLAY: `:${display}`.trim(), CI: 'true' };
  const application = spawn(imagePath, { ...author, env, cwd: '/', stdio: ['ignore', 'pipe', 'pipe'] });
  let errors = '';
  application.stderr.on('data', (text) => {
    errors += text;
    process.stderr.write(text);
  });
  const ended = once(application, 'exit');
  const [text] = await Promise.race([once(application.stdout, 'data'), ended]);
  assert.equal(String(text).trim(), 'ready');
  // As at a logout, which tells every process to end: the application still needs its files.
  const children = readFileSync(`/proc/${application.pid}/task/${application.pid}/children`, 'utf8');
  for (const pid of [...children.trim().split(' '), application.pid]) process.kill(Number(pid), 'SIGTERM');
  assert.deepEqual(await ended, [0, null]);
  assert.doesNotMatch(errors, /could not be saved/);
  // The files go a moment after the application.
  for (let left = 50; readdirSync(home).some((name) => name.startsWith('.mount')); left--) {
    assert.ok(left > 0, 'The AppImage left its files behind.');
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  console.log(`${imagePath} opens and ends.`);
} finally {
  screen.kill();
  rmSync(home, { recursive: true, force: true });
}
