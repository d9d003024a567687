import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, afterEach, expect, inject, onTestFinished, type TestContext } from 'vitest';
import {
  Application,
  browserQuestions,
  type HostProcess,
  launch,
  type Running,
  removeFolder,
} from './launch';

let shared: Promise<Running> | null = null;
let connected: Application | null = null;

/** The application that the journeys of a file share: begin with `startWorkspace`, and leave no dialog open. */
export async function sharedApplication(): Promise<Application> {
  shared ??= launch(builtFolder());
  connected = await Application.connect(await shared);
  return connected;
}

afterEach(async (context) => {
  if (connected) await keepPicture(context, connected);
  expect(browserQuestions.splice(0)).toEqual([]);
});

/** What the window showed when a journey failed. */
async function keepPicture({ task }: TestContext, { page }: Application): Promise<void> {
  if (task.result?.state !== 'fail') return;
  const folder = join(import.meta.dirname, '../dist/failed');
  mkdirSync(folder, { recursive: true });
  const path = join(folder, `${task.name.replace(/\W+/g, '-')}.png`) as `${string}.png`;
  await page.screenshot({ path }).then(
    () => console.error(`The window when it failed: ${path}`),
    () => {}, // it may be gone
  );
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
  onTestFinished(async (context) => {
    await keepPicture(context, application);
    await application.end(running.host);
  });
  return { application, host: running.host };
}

declare module 'vitest' {
  interface ProvidedContext {
    builtFolder: string;
  }
}
