import type { WorkspaceSnapshot } from '../../shared/records';
import { applyNativeAuthorState } from '../settings/nativeAuthorState';
import { restorePortablePreferences } from '../settings/portable/preferences';

/**
 * After a restored backup or an imported portable copy, the snapshot contains the author's own settings. Each step
 * writes some of them to local storage, before the workspace is shown, and throws if that fails.
 */
const steps: ((snapshot: WorkspaceSnapshot) => void)[] = [
  ({ databasePath, nativeAuthorState, projects }) => {
    const projectIds = projects.map(({ id }) => id);
    if (nativeAuthorState) applyNativeAuthorState(databasePath, nativeAuthorState, projectIds);
  },
  ({ databasePath, portablePreferences }) => {
    if (portablePreferences) restorePortablePreferences(databasePath, portablePreferences);
  },
];

/** Runs every step, even after an error. Returns the first error, or null: the workspace opens in any case. */
export function restoreAuthorState(snapshot: WorkspaceSnapshot): unknown {
  let failure: unknown = null;
  for (const step of steps) {
    try {
      step(snapshot);
    } catch (error) {
      failure ??= error;
    }
  }
  return failure;
}
