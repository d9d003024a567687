import { dirname } from 'node:path';
import { afterAll, inject, onTestFinished } from 'vitest';
import { Application, type HostProcess, launch, type Running, removeFolder } from './launch';

let shared: Promise<Running> | null = null;

/** The application that the journeys of a file share: begin with `startWorkspace`, and leave no dialog open. */
export async function sharedApplication(): Promise<Application> {
  shared ??= launch(builtFolder());
  return Application.connect(await shared);
}

/** Closes it as an author would. */
afterAll(async () => {
  if (!shared) return;
  const { host, ...address } = await shared;
  const application = await Application.connect(address);
  await application.pressClose();
  // A journey that failed may have left a form that keeps the window.
  const timer = setTimeout(() => void application.end(host), 5000);
  const code = await host.ended;
  clearTimeout(timer);
  removeFolder(dirname(address.dataFolder));
  if (code !== 0) throw new Error(`The shared application ended with ${code}.\n${host.errors()}`);
});

export const builtFolder = (): string => inject('builtFolder');

/** An application of the journey's own, for journeys about starting and ending. */
export async function ownApplication(
  environment: NodeJS.ProcessEnv = {},
): Promise<{ application: Application; host: HostProcess }> {
  const running = await launch(builtFolder(), environment);
  const application = await Application.connect(running);
  // A journey that failed half-way leaves nothing running.
  onTestFinished(() => application.end(running.host));
  return { application, host: running.host };
}

declare module 'vitest' {
  interface ProvidedContext {
    builtFolder: string;
  }
}
