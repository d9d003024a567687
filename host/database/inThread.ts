import { existsSync } from 'node:fs';
import { Worker } from 'node:worker_threads';

/** Receives how many pieces of a job are done. */
export type Tell = (done: number) => void;

/**
 * Hands `job` to a script that does `work` with it and answers what comes of it. Each of its pieces may take as long as
 * `limits` say.
 */
export async function inThread<Job, Answer>(
  name: string,
  job: Job,
  work: (job: Job, tell: Tell) => Promise<Answer>,
  limits?: { ms: number; memoryMb: number },
  tell: Tell = () => {},
): Promise<Answer> {
  const script = new URL(`./${name}.js`, import.meta.url);
  // Tests run from the sources, where there is no script that a thread could start.
  if (!existsSync(script)) return work(job, tell);
  const worker = new Worker(script, {
    workerData: job,
    resourceLimits: limits && { maxOldGenerationSizeMb: limits.memoryMb },
  });
  const timer = limits && setTimeout(() => void worker.terminate(), limits.ms);
  return new Promise<Answer>((resolve, reject) => {
    worker.on('message', (message) => {
      if (typeof message !== 'number') return resolve(message);
      timer?.refresh();
      tell(message);
    });
    worker.once('error', reject);
    worker.once('exit', () => reject(new Error('The work in a thread ended before it was done.')));
  }).finally(() => clearTimeout(timer));
}
