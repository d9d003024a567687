import { inject, onTestFinished } from 'vitest';
import { type Address, Application, type HostProcess, launch } from './launch';

/** The one application that all journeys share: begin with `startWorkspace`, and leave no dialog open. */
export const sharedApplication = (): Promise<Application> => Application.connect(inject('application'));

/** An application of the journey's own, for journeys about starting and ending. */
export async function ownApplication(
  environment: NodeJS.ProcessEnv = {},
): Promise<{ application: Application; host: HostProcess }> {
  const running = await launch(inject('application').builtFolder, environment);
  const application = await Application.connect(running);
  // A journey that failed half-way leaves nothing running.
  onTestFinished(() => application.end(running.host));
  return { application, host: running.host };
}

declare module 'vitest' {
  interface ProvidedContext {
    application: Address;
  }
}
