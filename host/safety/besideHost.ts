import { existsSync } from 'node:fs';
import { Worker } from 'node:worker_threads';
import type { FileJob, FileWork } from '../workspace/fileWork';

const script = new URL('./safetyWorker.js', import.meta.url);

/** Does a piece of work on files in a thread of its own, so that the host answers meanwhile. */
export const besideHost = <Name extends keyof FileWork>(
  name: Name,
  ...args: Parameters<FileWork[Name]>
): ReturnType<FileWork[Name]> => run({ name, args }) as ReturnType<FileWork[Name]>;

async function run(job: FileJob): Promise<unknown> {
  // Tests run from the sources, where there is no script that a thread could start.
  if (!existsSync(script)) return (await import('../workspace/fileWork')).doFileWork(job);
  return new Promise((resolve, reject) => {
    const worker = new Worker(script, { workerData: job });
    worker.once('message', resolve);
    worker.once('error', (error) => reject(new Error(error.message, { cause: error })));
    worker.once('exit', () => reject(new Error('The work on a backup ended before it was done.')));
  });
}
