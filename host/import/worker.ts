/** Started for one import: a long book takes seconds, and meanwhile the host saves what is written. */
import { parentPort, workerData } from 'node:worker_threads';
import { doFileWork } from './fileWork';

parentPort?.postMessage(await doFileWork(workerData, (done) => parentPort?.postMessage(done)));
