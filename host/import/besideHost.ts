import { inThread } from '../database/inThread';
import { doFileWork, type FileJob, type FileWork } from './fileWork';
import { unreadable } from './libraryFile';
import { formatOfFile, UNREADABLE } from './manuscriptFile';

/** The longest novels take some ten seconds on a slow machine. */
const LIMITS = { ms: 180_000, memoryMb: 2048 };

/** A file made to take endless time or memory ends its thread and not the host. */
async function readBesideHost<Name extends keyof FileWork>(job: FileJob<Name>, ended: string) {
  const answer = await inThread('importWorker', job, doFileWork<Name>, LIMITS).catch((cause) => {
    throw new Error(ended, { cause });
  });
  if ('failure' in answer) throw new Error(answer.failure);
  return answer.result;
}

export const analyzeBesideHost = async (filePath: string) =>
  readBesideHost({ name: 'analyzeManuscriptFile', filePath }, UNREADABLE[formatOfFile(filePath)]);

export const convertBesideHost = (filePath: string) =>
  readBesideHost({ name: 'convertFile', filePath }, unreadable(filePath));
