import { inThread } from '../database/inThread';
import type { ExportJob } from './writeBook';

/** As `writeBook`, in a thread of its own: only there is its code loaded. */
export async function writeBesideHost(job: ExportJob): Promise<string | null> {
  await import('sharp'); // its library must outlive the thread, or the whole host ends with it
  return inThread('exportWorker', job, async () => (await import('./writeBook')).writeBook(job));
}
