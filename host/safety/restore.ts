import { hasRestoreJournal } from './journal';

export type RestoreRecovery =
  { status: 'none' | 'cleaned' | 'rolled-back' } | { status: 'failed'; error: string };

export const RESTORE_UNFINISHED =
  'The previous restore did not finish safely. Its recovery record has been preserved.';

/**
 * Every opening of a workspace asks this first. Putting the safety copy back is not built yet, so an unfinished
 * restore keeps its workspace closed: its files may be half old and half new.
 */
export async function recoverInterruptedRestore(workspacePath: string): Promise<RestoreRecovery> {
  return hasRestoreJournal(workspacePath)
    ? { status: 'failed', error: RESTORE_UNFINISHED }
    : { status: 'none' };
}
