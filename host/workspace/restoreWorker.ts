/** The worker thread that prepares a restore. Its memory is freed when it ends. */
import { parentPort, workerData } from 'node:worker_threads';
import { prepareRestore } from './restorePreparation';

parentPort?.postMessage(await prepareRestore(workerData));
