// `npm start`: makes ready what is missing, then runs the application until it has ended.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { ensureBrowser, ensureBuild, ensurePackages, root } from './ready.mjs';

ensurePackages();
await ensureBuild();
await ensureBrowser();

const host = spawn(process.execPath, [join(root, 'dist/host/main.js')], { stdio: 'inherit' });
// The host ends in its own time: it still has to save what is being written. On Windows the console has told it
// already, and a signal passed on would end it at once.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'])
  process.on(signal, () => process.platform === 'win32' || host.kill(signal));
host.on('exit', (code) => process.exit(code ?? 1));
