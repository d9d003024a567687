import { execFileSync } from 'node:child_process';
import { dirname, join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { Application, launch, removeFolder } from './launch';

const root = join(import.meta.dirname, '..');

/** Builds the application, starts the one that the journeys share, and closes it as an author would. */
export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const builtFolder = join(root, `dist/journeys-${process.pid}`);
  execFileSync(process.execPath, [join(root, 'scripts/journeys.mjs'), builtFolder], { stdio: 'inherit' });
  const { host, ...address } = await launch(builtFolder);
  project.provide('application', address);
  return async () => {
    const application = await Application.connect(address);
    await application.pressClose();
    // A journey that failed may have left a form that keeps the window.
    const timer = setTimeout(() => void application.end(host), 5000);
    const code = await host.ended;
    clearTimeout(timer);
    removeFolder(dirname(address.dataFolder));
    removeFolder(builtFolder);
    if (code !== 0) throw new Error(`The shared application ended with ${code}.\n${host.errors()}`);
  };
}
