/** The author's settings in local storage, for backups and for exports of a whole workspace. */
import type { PortableAuthorPreferences } from '../../../shared/records';
import { customKindsKey, hiddenKindsKey } from '../../books/kinds/kindStore';
import { CUSTOM_FIELDS_KEY } from '../../storybible/fields/customFieldStore';
import { PINS_KEY } from '../../storybible/pins';

/** The keys in local storage that all workspaces share. Each value is an object with an entry for each project id. */
export const PROJECT_STORES = {
  fields: CUSTOM_FIELDS_KEY,
  pins: PINS_KEY,
} as const;

/** The keys in local storage that belong to one workspace. Each value is a list. */
export const workspaceStores = (databasePath: string) => ({
  kinds: customKindsKey(databasePath),
  hiddenKinds: hiddenKindsKey(databasePath),
});

export type ByProject<Entry> = Record<string, Entry>;

export const readStoredJson = <Value>(key: string, absent: Value): Value => {
  const stored = localStorage.getItem(key);
  return stored === null ? absent : (JSON.parse(stored) ?? absent);
};

export const writeStoredJson = (key: string, value: unknown): void =>
  localStorage.setItem(key, JSON.stringify(value));

const pick = <Entry>(entries: ByProject<Entry>, projectIds: readonly string[]): ByProject<Entry> =>
  Object.fromEntries(
    projectIds.flatMap((id) => (Object.hasOwn(entries, id) ? [[id, entries[id] as Entry]] : [])),
  );

export function capturePortablePreferences(
  databasePath: string,
  projectIds: readonly string[],
): PortableAuthorPreferences {
  const { kinds, hiddenKinds } = workspaceStores(databasePath);
  try {
    return {
      fields: pick(readStoredJson(PROJECT_STORES.fields, {}), projectIds),
      pins: pick(readStoredJson(PROJECT_STORES.pins, {}), projectIds),
      kinds: readStoredJson(kinds, []),
      hiddenKinds: readStoredJson(hiddenKinds, []),
    };
  } catch (cause) {
    throw new Error('Author preferences could not be read.', { cause });
  }
}

/** Writes only what isn't stored yet: the host keeps sending imported preferences, even if the author changed them. */
export function restorePortablePreferences(
  databasePath: string,
  preferences: PortableAuthorPreferences,
): void {
  for (const name of ['fields', 'pins'] as const) {
    const stored = readStoredJson<ByProject<unknown>>(PROJECT_STORES[name], {});
    const isComplete = Object.keys(preferences[name]).every((id) => Object.hasOwn(stored, id));
    if (!isComplete) writeStoredJson(PROJECT_STORES[name], { ...preferences[name], ...stored });
  }
  for (const [name, key] of Object.entries(workspaceStores(databasePath)))
    if (localStorage.getItem(key) === null)
      writeStoredJson(key, preferences[name as 'kinds' | 'hiddenKinds']);
}
