import { inThread } from '../database/inThread';
import { doFileWork, type FileJob, type FileWork } from './fileWork';

/** Runs an operation of `fileWork.ts` in a worker thread, so that the host stays responsive. */
export const runInWorker = <Name extends keyof FileWork>(
  name: Name,
  ...args: Parameters<FileWork[Name]>
): ReturnType<FileWork[Name]> => {
  const job: FileJob = { name, args };
  return inThread('safetyWorker', job, doFileWork) as ReturnType<FileWork[Name]>;
};
