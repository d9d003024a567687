// `npm start` installs and builds what is missing, then runs the application until it ends.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { ensureBrowser, ensureBuild, ensurePackages, root } from './ready.mjs';

ensurePackages();
await ensureBuild();
await ensureBrowser();

const host = spawn(process.execPath, [join(root, 'dist/host/main.js')], { stdio: 'inherit' });
// Passes signals on and waits, because the host saves before it ends. On Windows the console itself tells the
// host to end, and `kill` would end it without saving.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'])
  process.on(signal, () => process.platform === 'win32' || host.kill(signal));
host.on('exit', (code) => process.exit(code ?? 1));
