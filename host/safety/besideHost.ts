import { existsSync } from 'node:fs';
import { Worker } from 'node:worker_threads';
import { doFileWork, type FileJob, type FileWork } from './fileWork';

/** Does a piece of work on files in a thread of its own, so that the host answers meanwhile. */
export const besideHost = <Name extends keyof FileWork>(
  name: Name,
  ...args: Parameters<FileWork[Name]>
): ReturnType<FileWork[Name]> => {
  const job: FileJob = { name, args };
  return inThread('safetyWorker', job, doFileWork) as ReturnType<FileWork[Name]>;
};

/** Hands `job` to a script that does `work` with it and answers what comes of it. */
export async function inThread<Job, Answer>(
  name: string,
  job: Job,
  work: (job: Job) => Promise<Answer>,
): Promise<Answer> {
  const script = new URL(`./${name}.js`, import.meta.url);
  // Tests run from the sources, where there is no script that a thread could start.
  if (!existsSync(script)) return work(job);
  return new Promise((resolve, reject) => {
    const worker = new Worker(script, { workerData: job });
    worker.once('message', resolve);
    worker.once('error', (error) => reject(new Error(error.message, { cause: error })));
    worker.once('exit', () => reject(new Error('The work on a backup ended before it was done.')));
  });
}
