/** Started for one restore; its memory is free again when it ends. */
import { parentPort, workerData } from 'node:worker_threads';
import { prepareRestore } from './restorePreparation';

parentPort?.postMessage(await prepareRestore(workerData));
