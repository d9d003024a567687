import { existsSync } from 'node:fs';
import { Worker } from 'node:worker_threads';

/** Hands `job` to a script that does `work` with it and answers what comes of it, within `limits`. */
export async function inThread<Job, Answer>(
  name: string,
  job: Job,
  work: (job: Job) => Promise<Answer>,
  limits?: { ms: number; memoryMb: number },
): Promise<Answer> {
  const script = new URL(`./${name}.js`, import.meta.url);
  // Tests run from the sources, where there is no script that a thread could start.
  if (!existsSync(script)) return work(job);
  const worker = new Worker(script, {
    workerData: job,
    resourceLimits: limits && { maxOldGenerationSizeMb: limits.memoryMb },
  });
  const timer = limits && setTimeout(() => void worker.terminate(), limits.ms);
  return new Promise<Answer>((resolve, reject) => {
    worker.once('message', resolve);
    worker.once('error', reject);
    worker.once('exit', () => reject(new Error('The work in a thread ended before it was done.')));
  }).finally(() => clearTimeout(timer));
}
