import { existsSync } from 'node:fs';
import { Worker } from 'node:worker_threads';

/** Is called with how many pieces of a job are done, such as the files of an import. */
export type OnProgress = (done: number) => void;

/**
 * Runs `work` on `job` in a worker thread and returns the result. `name` is that of the thread's script, which has to
 * call `work` itself. The thread is ended when one piece of the job takes longer than `limits.ms`.
 */
export async function inThread<Job, Result>(
  name: string,
  job: Job,
  work: (job: Job, onProgress: OnProgress) => Promise<Result>,
  limits?: { ms: number; memoryMb: number },
  onProgress: OnProgress = () => {},
): Promise<Result> {
  const script = new URL(`./${name}.js`, import.meta.url);
  // Tests run from the sources, without the built script of the thread.
  if (!existsSync(script)) return work(job, onProgress);
  const worker = new Worker(script, {
    workerData: job,
    resourceLimits: limits && { maxOldGenerationSizeMb: limits.memoryMb },
  });
  const timer = limits && setTimeout(() => void worker.terminate(), limits.ms);
  return new Promise<Result>((resolve, reject) => {
    worker.on('message', (message) => {
      if (typeof message !== 'number') return resolve(message);
      timer?.refresh();
      onProgress(message);
    });
    worker.once('error', reject);
    worker.once('exit', () => reject(new Error('The work in a thread ended before it was done.')));
  }).finally(() => clearTimeout(timer));
}
