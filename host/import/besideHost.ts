import { Worker } from 'node:worker_threads';
import { formatOfFile, UNREADABLE } from './manuscriptFile';
import type { PreviewedPlan } from './manuscriptPlan';

export type ManuscriptAnswer = { plan: PreviewedPlan } | { failure: string };

/** The longest novels take some ten seconds on a slow machine. */
const LIMIT_MS = 180_000;
const LIMIT_MEMORY_MB = 2048;

/**
 * As `analyzeManuscriptFile`, in a thread of its own. A file made to take endless time or memory ends that thread
 * and not the host.
 */
export async function analyzeBesideHost(filePath: string): Promise<PreviewedPlan> {
  const unreadable = UNREADABLE[formatOfFile(filePath)];
  const worker = new Worker(new URL('./importWorker.js', import.meta.url), {
    workerData: filePath,
    resourceLimits: { maxOldGenerationSizeMb: LIMIT_MEMORY_MB },
  });
  const timer = setTimeout(() => void worker.terminate(), LIMIT_MS);
  try {
    const answer = await new Promise<ManuscriptAnswer>((resolve, reject) => {
      worker.once('message', resolve);
      worker.once('error', (cause) => reject(new Error(unreadable, { cause })));
      worker.once('exit', () => reject(new Error(unreadable)));
    });
    if ('failure' in answer) throw new Error(answer.failure);
    return answer.plan;
  } finally {
    clearTimeout(timer);
  }
}
