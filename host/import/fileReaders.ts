import type { OnProgress } from '../database/inThread';
import { readAtticusBackup } from './atticusRead';
import { convertFiles } from './libraryFile';
import { analyzeManuscriptFile } from './manuscriptFile';

/** The readers of imported files. They run in a worker thread, so they have no access to the database. */
const fileReaders = { analyzeManuscriptFile, convertFiles, readAtticusBackup };

export type FileReaders = typeof fileReaders;

export interface ReadJob<Name extends keyof FileReaders = keyof FileReaders> {
  name: Name;
  input: Parameters<FileReaders[Name]>[0];
}

/** What a reader returns, or the error message for the author. */
type ReadOutcome<Name extends keyof FileReaders = keyof FileReaders> =
  { result: Awaited<ReturnType<FileReaders[Name]>> } | { failure: string };

export const runReader = <Name extends keyof FileReaders>(
  { name, input }: ReadJob<Name>,
  onProgress: OnProgress,
): Promise<ReadOutcome<Name>> =>
  (fileReaders[name] as (...args: unknown[]) => ReturnType<FileReaders[Name]>)(input, onProgress).then(
    (result) => ({ result }) as ReadOutcome<Name>,
    (error: Error) => {
      if (error instanceof RangeError) throw error; // a stack overflow, for example: its message is not for authors
      return { failure: error.message };
    },
  );
