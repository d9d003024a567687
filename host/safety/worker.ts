/** The worker thread of `runInWorker`. Each runs one operation, and frees its memory when it ends. */
import { parentPort, workerData } from 'node:worker_threads';
import { doFileWork } from './fileWork';

parentPort?.postMessage(await doFileWork(workerData));
