import { verifyNativeDirectory } from './bundle';
import { createNativeBundle, exportNativeBundle } from './bundleBuilding';
import { includesAllSavedIn, readTextVersions } from './salvagedBackup';
import { evaluateWorkspaceDataSignals } from './signals';
import { verifyLorewickBackupBundle } from './verification';

/** The operations that run in a worker thread, because each takes seconds for a large library. */
const fileWork = {
  createNativeBundle,
  evaluateWorkspaceDataSignals,
  exportNativeBundle,
  includesAllSavedIn,
  readTextVersions,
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
