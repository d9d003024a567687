/** What the author arranged in the interface's own storage, for the copies that carry it elsewhere. */
import type { PortableAuthorPreferences } from '../../../shared/records';
import { customKindsKey, hiddenKindsKey } from '../../books/kinds/kindStore';
import { CUSTOM_FIELDS_KEY } from '../../storybible/fields/customFieldStore';
import { PINS_KEY } from '../../storybible/pins';

/** For all workspaces: an object by project id. */
export const PROJECT_STORES = {
  fields: CUSTOM_FIELDS_KEY,
  pins: PINS_KEY,
} as const;

/** For one workspace, named by its database file: a list. */
export const workspaceStores = (databasePath: string) => ({
  kinds: customKindsKey(databasePath),
  hiddenKinds: hiddenKindsKey(databasePath),
});

export type ByProject<Entry> = Record<string, Entry>;

export const readStore = <Value>(key: string, absent: Value): Value => {
  const stored = localStorage.getItem(key);
  return stored === null ? absent : (JSON.parse(stored) ?? absent);
};

export const writeStore = (key: string, value: unknown): void =>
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
      fields: pick(readStore(PROJECT_STORES.fields, {}), projectIds),
      pins: pick(readStore(PROJECT_STORES.pins, {}), projectIds),
      kinds: readStore(kinds, []),
      hiddenKinds: readStore(hiddenKinds, []),
    };
  } catch (cause) {
    throw new Error('Author preferences could not be read.', { cause });
  }
}

/** Fills what is not set yet: the snapshot brings the same preferences at every start. */
export function restorePortablePreferences(
  databasePath: string,
  preferences: PortableAuthorPreferences,
): void {
  for (const name of ['fields', 'pins'] as const) {
    const stored = readStore<ByProject<unknown>>(PROJECT_STORES[name], {});
    const isComplete = Object.keys(preferences[name]).every((id) => Object.hasOwn(stored, id));
    if (!isComplete) writeStore(PROJECT_STORES[name], { ...preferences[name], ...stored });
  }
  for (const [name, key] of Object.entries(workspaceStores(databasePath)))
    if (localStorage.getItem(key) === null) writeStore(key, preferences[name as 'kinds' | 'hiddenKinds']);
}
