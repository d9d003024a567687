import { verifyNativeDirectory } from '../safety/bundle';
import { createNativeBundle, exportNativeBundle } from '../safety/bundleBuilding';
import { verifyLorewickBackupBundle } from '../safety/verification';
import { prepareRestore } from './restorePreparation';

/** What backups and restores do to files alone. In a large library each takes seconds. */
const fileWork = {
  createNativeBundle,
  exportNativeBundle,
  prepareRestore,
  verifyLorewickBackupBundle,
  verifyNativeDirectory,
};

export type FileWork = typeof fileWork;

export interface FileJob {
  name: keyof FileWork;
  args: unknown[];
}

export const doFileWork = ({ name, args }: FileJob): Promise<unknown> =>
  (fileWork[name] as (...args: unknown[]) => Promise<unknown>)(...args);
