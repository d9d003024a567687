/** The author's state outside the database, as a backup carries it: taken before a backup, written after a restore. */
import { validateNativeAuthorState } from '../../shared/nativeAuthorState';
import type { NativeAuthorState, NativeAuthorStateRecord } from '../../shared/records';
import { storageKey } from '../journey/entry';
import { notifyAuthorJourneyChanged } from '../journey/profile';
import {
  type ByProject,
  capturePortablePreferences,
  PROJECT_STORES,
  workspaceStores,
  writeStore,
} from './portable/preferences';

/** The restore that this workspace's state came from last. */
const RESTORE_KEY = 'lorewick.native-restore:';
const restoreKey = (workspaceKey: string) => RESTORE_KEY + workspaceKey;

/** What cannot be read is no better than nothing, and must not stand in the way of what can. */
function parseOr<Value>(text: string | null, otherwise: Value): Value {
  try {
    return JSON.parse(text ?? 'null') ?? otherwise;
  } catch {
    return otherwise;
  }
}

export function captureNativeAuthorState(
  workspaceKey: string,
  projectIds: readonly string[],
): NativeAuthorState {
  const state: unknown = {
    version: 1,
    preferences: capturePortablePreferences(workspaceKey, projectIds),
    journey: parseOr(localStorage.getItem(storageKey(workspaceKey)), null),
  };
  validateNativeAuthorState(state);
  return state;
}

/** Writes once for each restore: the file stays in the workspace, so that every later snapshot carries it again. */
export function applyNativeAuthorState(
  workspaceKey: string,
  { restoreId, state }: NativeAuthorStateRecord,
  projectIds: readonly string[],
): void {
  validateNativeAuthorState(state);
  if (localStorage.getItem(restoreKey(workspaceKey)) === restoreId) return;

  // A library that was moved brings its last restore along: what its projects have got since then is newer.
  const isMoved = Object.entries(localStorage).some(
    ([key, value]) => key.startsWith(RESTORE_KEY) && value === restoreId,
  );
  for (const name of ['fields', 'pins'] as const) {
    const stored = parseOr<ByProject<unknown>>(localStorage.getItem(PROJECT_STORES[name]), {});
    const ofOthers = Object.entries(stored).filter(([id]) => !projectIds.includes(id));
    const restored = state.preferences[name];
    writeStore(
      PROJECT_STORES[name],
      isMoved ? { ...restored, ...stored } : { ...Object.fromEntries(ofOthers), ...restored },
    );
  }
  const { kinds, hiddenKinds } = workspaceStores(workspaceKey);
  writeStore(kinds, state.preferences.kinds);
  writeStore(hiddenKinds, state.preferences.hiddenKinds);

  if (state.journey === null) localStorage.removeItem(storageKey(workspaceKey));
  else writeStore(storageKey(workspaceKey), state.journey);
  localStorage.setItem(restoreKey(workspaceKey), restoreId);
  notifyAuthorJourneyChanged();
}
