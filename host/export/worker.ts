/** Started for one export: a long book takes seconds, and meanwhile the host saves what is written. */
import { parentPort, workerData } from 'node:worker_threads';
import { writeBook } from './writeBook';

parentPort?.postMessage(await writeBook(workerData));
