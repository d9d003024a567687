import { inThread } from '../database/inThread';
import type { ExportJob } from './writeBook';

/** Runs `writeBook` in a worker thread, so that the host stays responsive and never loads the code of the formats. */
export async function writeBookInWorker(job: ExportJob): Promise<string | null> {
  await import('sharp'); // keeps its native library loaded: unloading it with the thread would crash the host
  return inThread('exportWorker', job, async () => (await import('./writeBook')).writeBook(job));
}
