/** The worker thread of `writeBookInWorker`. Each writes one book, and frees its memory when it ends. */
import { parentPort, workerData } from 'node:worker_threads';
import { writeBook } from './writeBook';

parentPort?.postMessage(await writeBook(workerData));
