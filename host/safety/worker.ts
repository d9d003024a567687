/** Started for one piece of work on a backup; its memory is free again when it ends. */
import { parentPort, workerData } from 'node:worker_threads';
import { doFileWork } from './fileWork';

parentPort?.postMessage(await doFileWork(workerData));
