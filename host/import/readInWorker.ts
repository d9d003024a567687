import { inThread, type Tell } from '../database/inThread';
import { NO_BACKUP } from './atticusRead';
import { doFileWork, type FileJob, type FileWork } from './fileWork';
import { unreadable } from './libraryFile';
import { unreadableManuscript } from './manuscriptFile';

/** For each file. The longest novels take some ten seconds on a slow machine. */
const LIMITS = { ms: 180_000, memoryMb: 2048 };

/** A file made to take endless time or memory ends its thread and not the host. */
async function readBesideHost<Name extends keyof FileWork>(
  job: FileJob<Name>,
  ended: () => string,
  tell?: Tell,
) {
  const answer = await inThread('importWorker', job, doFileWork<Name>, LIMITS, tell).catch((cause) => {
    throw new Error(ended(), { cause });
  });
  if ('failure' in answer) throw new Error(answer.failure);
  return answer.result;
}

export const analyzeBesideHost = (filePath: string) =>
  readBesideHost({ name: 'analyzeManuscriptFile', input: filePath }, () => unreadableManuscript(filePath));

/** One thread reads all files: starting it takes longer than most of them. */
export function convertBesideHost(filePaths: string[], tell: Tell = () => {}) {
  let current = 0;
  return readBesideHost(
    { name: 'convertFiles', input: filePaths },
    () => unreadable(filePaths[current] ?? ''),
    (done) => {
      current = done;
      tell(done);
    },
  );
}

export const readAtticusBesideHost = (filePath: string) =>
  readBesideHost({ name: 'readAtticusBackup', input: filePath }, () => NO_BACKUP);
