import { inThread } from '../database/inThread';
import { doFileWork, type FileJob, type FileWork } from './fileWork';

/** Does a piece of work on files in a thread of its own, so that the host answers meanwhile. */
export const besideHost = <Name extends keyof FileWork>(
  name: Name,
  ...args: Parameters<FileWork[Name]>
): ReturnType<FileWork[Name]> => {
  const job: FileJob = { name, args };
  return inThread('safetyWorker', job, doFileWork) as ReturnType<FileWork[Name]>;
};
