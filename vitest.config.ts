import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

export default defineConfig({
  plugins: [react()],
  test: {
    testTimeout: 30_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 30_000 } },
    // Otherwise a page that is still loading when its tests have ended fails the run by writing a warning.
    disableConsoleIntercept: true,
    projects: [
      { extends: true, test: { name: 'units', include: ['{host,shared,interface}/**/*.test.{ts,tsx}'] } },
      {
        extends: true,
        test: {
          name: 'journeys',
          include: ['journeys/**/*.test.ts'],
          globalSetup: ['journeys/setup.ts'],
          // Each runs an application, a host and a browser.
          maxWorkers: 3,
          // They wait for what an author waits for; a busy machine takes its time.
          testTimeout: 300_000,
          expect: { poll: { timeout: 120_000 } },
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
