import { execFileSync } from 'node:child_process';
import { dirname, join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { Application, launch, type Running, removeFolder } from './launch';

const root = join(import.meta.dirname, '..');

/** Closes a shared application as an author would. */
async function close({ host, ...address }: Running): Promise<void> {
  const application = await Application.connect(address);
  await application.pressClose();
  // A journey that failed may have left a form that keeps the window.
  const timer = setTimeout(() => void application.end(host), 5000);
  const code = await host.ended;
  clearTimeout(timer);
  removeFolder(dirname(address.dataFolder));
  if (code !== 0) throw new Error(`A shared application ended with ${code}.\n${host.errors()}`);
}

/** Builds the application, and starts one for each worker that runs journeys. */
export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const builtFolder = join(root, `dist/journeys-${process.pid}`);
  execFileSync(process.execPath, [join(root, 'scripts/journeys.mjs'), builtFolder], { stdio: 'inherit' });
  const workers = Array.from({ length: Number(project.config.maxWorkers) });
  const running = await Promise.all(workers.map(() => launch(builtFolder)));
  project.provide(
    'applications',
    running.map(({ host, ...address }) => address),
  );
  return async () => {
    const ends = await Promise.allSettled(running.map(close));
    removeFolder(builtFolder);
    for (const end of ends) if (end.status === 'rejected') throw end.reason;
  };
}
