import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, afterEach, expect, inject, onTestFinished, type TestContext } from 'vitest';
import { Application, browserDialogs, type HostProcess, launch, type Running, removeFolder } from './launch';

let shared: Promise<Running> | null = null;
let connected: Application | null = null;

/** The application that the tests of a file share. A test that stores anything begins with `startWorkspace`. */
export async function sharedApplication(): Promise<Application> {
  shared ??= launch(builtFolder());
  connected = await Application.connect(await shared);
  return connected;
}

afterEach(async (context) => {
  if (connected) await saveScreenshot(context, connected);
  expect(browserDialogs.splice(0)).toEqual([]);
});

/** Saves a screenshot of the window if a test has failed. */
async function saveScreenshot({ task }: TestContext, { page }: Application): Promise<void> {
  if (task.result?.state !== 'fail') return;
  const folder = join(import.meta.dirname, '../dist/failed');
  mkdirSync(folder, { recursive: true });
  const path = join(folder, `${task.name.replace(/\W+/g, '-')}.png`) as `${string}.png`;
  await page.screenshot({ path }).then(
    () => console.error(`The window when it failed: ${path}`),
    () => {}, // no screenshot if the window is closed
  );
}

/** Closes the shared application with its window's close button. */
afterAll(async () => {
  if (!shared) return;
  const { host, ...address } = await shared;
  const application = await Application.connect(address);
  await application.pressClose();
  // A failed test may have left an unsaved form, which keeps the window open.
  const timer = setTimeout(() => void application.end(host), 5000);
  const code = await host.ended;
  clearTimeout(timer);
  removeFolder(dirname(address.dataFolder));
  if (code !== 0) throw new Error(`The shared application ended with ${code}.\n${host.errors()}`);
});

export const builtFolder = (): string => inject('builtFolder');

/** Starts an application for one test, as for those about starting and quitting. */
export async function ownApplication(
  environment: NodeJS.ProcessEnv = {},
): Promise<{ application: Application; host: HostProcess }> {
  const running = await launch(builtFolder(), environment);
  const application = await Application.connect(running);
  // Also ends the application if the test fails.
  onTestFinished(async (context) => {
    await saveScreenshot(context, application);
    await application.end(running.host);
  });
  return { application, host: running.host };
}

declare module 'vitest' {
  interface ProvidedContext {
    builtFolder: string;
  }
}
