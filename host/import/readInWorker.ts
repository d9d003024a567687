import { inThread, type OnProgress } from '../database/inThread';
import { NO_BACKUP } from './atticusRead';
import { type FileReaders, type ReadJob, runReader } from './fileReaders';
import { unreadable } from './libraryFile';
import { unreadableManuscript } from './manuscriptFile';

/** `ms` is the timeout for each file. A long novel takes some seconds. */
const LIMITS = { ms: 180_000, memoryMb: 2048 };

/** Runs a reader in a worker thread: a file that takes endless time or memory ends only that thread, not the host. */
async function readInWorker<Name extends keyof FileReaders>(
  job: ReadJob<Name>,
  crashMessage: () => string,
  onProgress?: OnProgress,
) {
  const outcome = await inThread('importWorker', job, runReader<Name>, LIMITS, onProgress).catch((cause) => {
    throw new Error(crashMessage(), { cause });
  });
  if ('failure' in outcome) throw new Error(outcome.failure);
  return outcome.result;
}

export const analyzeManuscriptInWorker = (filePath: string) =>
  readInWorker({ name: 'analyzeManuscriptFile', input: filePath }, () => unreadableManuscript(filePath));

/** One thread reads all files, because starting a thread takes longer than reading most files. */
export function convertFilesInWorker(filePaths: string[], onProgress: OnProgress = () => {}) {
  let current = 0;
  return readInWorker(
    { name: 'convertFiles', input: filePaths },
    () => unreadable(filePaths[current] ?? ''),
    (done) => {
      current = done;
      onProgress(done);
    },
  );
}

export const readAtticusBackupInWorker = (filePath: string) =>
  readInWorker({ name: 'readAtticusBackup', input: filePath }, () => NO_BACKUP);
