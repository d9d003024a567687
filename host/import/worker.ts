/** The worker thread of `readInWorker`. Each runs one reader, and frees its memory when it ends. */
import { parentPort, workerData } from 'node:worker_threads';
import { runReader } from './fileReaders';

parentPort?.postMessage(await runReader(workerData, (done) => parentPort?.postMessage(done)));
