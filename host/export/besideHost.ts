import { Worker } from 'node:worker_threads';
import type { ExportJob } from './writeBook';

/** As `writeBook`, in a thread of its own. */
export async function writeBesideHost(job: ExportJob): Promise<string | null> {
  await import('sharp'); // its library must outlive the thread, or the whole host ends with it
  return new Promise((resolve, reject) => {
    const worker = new Worker(new URL('./exportWorker.js', import.meta.url), { workerData: job });
    worker.once('message', resolve);
    // A fault of the writer is none of the request, which a TypeError would make it.
    worker.once('error', (error) => reject(new Error(error.message, { cause: error })));
    worker.once('exit', () => reject(new Error('The export ended before the file was written.')));
  });
}
