/** Started for one long page of a portable folder. */
import { parentPort, workerData } from 'node:worker_threads';
import { addressesOnPage } from './pageLinks';

parentPort?.postMessage(await addressesOnPage(workerData));
