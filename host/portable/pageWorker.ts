/** The worker thread that finds the links on one long page. */
import { parentPort, workerData } from 'node:worker_threads';
import { addressesOnPage } from './pageLinks';

parentPort?.postMessage(await addressesOnPage(workerData));
