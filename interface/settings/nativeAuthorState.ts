/** The author's state outside the database, as a backup carries it: taken before a backup, written after a restore. */
import { validateNativeAuthorState } from '../../shared/nativeAuthorState';
import type { NativeAuthorState, NativeAuthorStateRecord } from '../../shared/records';
import {
  type ByProject,
  capturePortablePreferences,
  PROJECT_STORES,
  readStore,
  workspaceStores,
  writeStore,
} from './portable/preferences';

const journeyKey = (workspaceKey: string) => `lorewick.author-journey:${workspaceKey}`;
/** The restore that this workspace's state came from last. */
const restoreKey = (workspaceKey: string) => `lorewick.native-restore:${workspaceKey}`;

export function captureNativeAuthorState(
  workspaceKey: string,
  projectIds: readonly string[],
): NativeAuthorState {
  const journey = localStorage.getItem(journeyKey(workspaceKey));
  const state: unknown = {
    version: 1,
    preferences: capturePortablePreferences(workspaceKey, projectIds),
    journey: journey === null ? null : JSON.parse(journey),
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

  for (const name of ['fields', 'pins'] as const) {
    const stored = readStore<ByProject<unknown>>(PROJECT_STORES[name], {});
    const ofOthers = Object.entries(stored).filter(([id]) => !projectIds.includes(id));
    writeStore(PROJECT_STORES[name], { ...Object.fromEntries(ofOthers), ...state.preferences[name] });
  }
  const { kinds, hiddenKinds } = workspaceStores(workspaceKey);
  writeStore(kinds, state.preferences.kinds);
  writeStore(hiddenKinds, state.preferences.hiddenKinds);

  if (state.journey === null) localStorage.removeItem(journeyKey(workspaceKey));
  else writeStore(journeyKey(workspaceKey), state.journey);
  localStorage.setItem(restoreKey(workspaceKey), restoreId);
  window.dispatchEvent(new Event('lorewick:author-journey-changed'));
}
