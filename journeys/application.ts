import { inject, onTestFinished } from 'vitest';
import { type Address, Application, type HostProcess, launch } from './launch';

/** Files run side by side, each worker with an application that its files share one after another. */
function workersApplication(): Address {
  const addresses = inject('applications');
  const address = addresses[(Number(process.env.VITEST_POOL_ID) - 1) % addresses.length];
  if (!address) throw new Error('This worker has no application.');
  return address;
}

/** The application that journeys share: begin with `startWorkspace`, and leave no dialog open. */
export const sharedApplication = (): Promise<Application> => Application.connect(workersApplication());

export const builtFolder = (): string => workersApplication().builtFolder;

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
    applications: Address[];
  }
}
