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
const restoreKey = (databasePath: string) => RESTORE_KEY + databasePath;

/** What cannot be read is no better than nothing, and must not stand in the way of what can. */
function parseOr<Value>(text: string | null, otherwise: Value): Value {
  try {
    return JSON.parse(text ?? 'null') ?? otherwise;
  } catch {
    return otherwise;
  }
}

export function captureNativeAuthorState(
  databasePath: string,
  projectIds: readonly string[],
): NativeAuthorState {
  const state: unknown = {
    version: 1,
    preferences: capturePortablePreferences(databasePath, projectIds),
    journey: parseOr(localStorage.getItem(storageKey(databasePath)), null),
  };
  validateNativeAuthorState(state);
  return state;
}

/** Writes once for each restore: the file stays in the workspace, so that every later snapshot carries it again. */
export function applyNativeAuthorState(
  databasePath: string,
  { restoreId, state }: NativeAuthorStateRecord,
  projectIds: readonly string[],
): void {
  validateNativeAuthorState(state);
  if (localStorage.getItem(restoreKey(databasePath)) === restoreId) return;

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
  const { kinds, hiddenKinds } = workspaceStores(databasePath);
  writeStore(kinds, state.preferences.kinds);
  writeStore(hiddenKinds, state.preferences.hiddenKinds);

  if (state.journey === null) localStorage.removeItem(storageKey(databasePath));
  else writeStore(storageKey(databasePath), state.journey);
  localStorage.setItem(restoreKey(databasePath), restoreId);
  notifyAuthorJourneyChanged();
}
