import type { Tell } from '../database/inThread';
import { readAtticusBackup } from './atticusRead';
import { convertFiles } from './libraryFile';
import { analyzeManuscriptFile } from './manuscriptFile';

/** What imports do to files alone. */
const fileWork = { analyzeManuscriptFile, convertFiles, readAtticusBackup };

export type FileWork = typeof fileWork;

export interface FileJob<Name extends keyof FileWork = keyof FileWork> {
  name: Name;
  input: Parameters<FileWork[Name]>[0];
}

/** A failure has a message for the author; a thread that ended has none. */
type FileAnswer<Name extends keyof FileWork = keyof FileWork> =
  { result: Awaited<ReturnType<FileWork[Name]>> } | { failure: string };

export const doFileWork = <Name extends keyof FileWork>(
  { name, input }: FileJob<Name>,
  tell: Tell,
): Promise<FileAnswer<Name>> =>
  (fileWork[name] as (input: unknown, tell: Tell) => ReturnType<FileWork[Name]>)(input, tell).then(
    (result) => ({ result }) as FileAnswer<Name>,
    (error: Error) => {
      if (error instanceof RangeError) throw error; // what overflows says nothing to an author
      return { failure: error.message };
    },
  );
