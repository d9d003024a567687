/** Started for one manuscript: a long one takes seconds, and meanwhile the host saves what is written. */
import { parentPort, workerData } from 'node:worker_threads';
import type { ManuscriptAnswer } from './besideHost';
import { analyzeManuscriptFile } from './manuscriptFile';

const answer: ManuscriptAnswer = await analyzeManuscriptFile(workerData).then(
  (plan) => ({ plan }),
  (error: Error) => ({ failure: error.message }),
);
parentPort?.postMessage(answer);
