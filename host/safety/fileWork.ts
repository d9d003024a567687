import { verifyNativeDirectory } from './bundle';
import { createNativeBundle, exportNativeBundle } from './bundleBuilding';
import { readTexts } from './remains';
import { evaluateWorkspaceDataSignals } from './signals';
import { verifyLorewickBackupBundle } from './verification';

/** What backups and the search for libraries do to files alone. In a large library each takes seconds. */
const fileWork = {
  createNativeBundle,
  evaluateWorkspaceDataSignals,
  exportNativeBundle,
  readTexts,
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
