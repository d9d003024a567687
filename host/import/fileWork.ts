import { convertFile } from './libraryFile';
import { analyzeManuscriptFile } from './manuscriptFile';

/** What imports do to one file alone. */
const fileWork = { analyzeManuscriptFile, convertFile };

export type FileWork = typeof fileWork;

export interface FileJob<Name extends keyof FileWork = keyof FileWork> {
  name: Name;
  filePath: string;
}

/** A failure has a message for the author; a thread that ended has none. */
type FileAnswer<Name extends keyof FileWork = keyof FileWork> =
  { result: Awaited<ReturnType<FileWork[Name]>> } | { failure: string };

export const doFileWork = <Name extends keyof FileWork>({
  name,
  filePath,
}: FileJob<Name>): Promise<FileAnswer<Name>> =>
  (fileWork[name](filePath) as ReturnType<FileWork[Name]>).then(
    (result) => ({ result }) as FileAnswer<Name>,
    (error: Error) => ({ failure: error.message }),
  );
