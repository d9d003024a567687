import type { WorkspaceSnapshot } from '../../shared/records';
import { applyNativeAuthorState } from '../settings/nativeAuthorState';
import { restorePortablePreferences } from '../settings/portable/preferences';

/**
 * What a snapshot can carry of the author's own arrangement (a portable copy, a restored backup) belongs in local
 * storage before any view reads it. Each step takes its part of the snapshot and throws when it cannot be written.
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

/** Runs every step and answers the first failure, or null: the workspace opens either way. */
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
