/** Pinned books and hidden widgets of the home page, in local storage for each project. */

export const HOME_PREFERENCES_CHANGED_EVENT = 'lorewick:home-preferences-changed';
const HOME_LAYOUT_VERSION = 3;

const VALID_HOME_WIDGET_KEYS = ['compactStats', 'authorRank', 'momentum', 'yourBooks'] as const;
export type HomeWidgetKey = (typeof VALID_HOME_WIDGET_KEYS)[number];
const DEFAULT_HIDDEN_WIDGETS: readonly HomeWidgetKey[] = [];

export interface HomePreferences {
  pinnedManuscriptIds: string[];
  hiddenWidgets: HomeWidgetKey[];
  layoutVersion: number;
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

const sanitizeHiddenWidgets = (value: unknown): HomeWidgetKey[] =>
  listOf(value).filter((key): key is HomeWidgetKey =>
    (VALID_HOME_WIDGET_KEYS as readonly unknown[]).includes(key),
  );

const sanitizePinnedManuscriptIds = (value: unknown): string[] =>
  listOf(value).filter((id) => typeof id === 'string');

/** Earlier layouts had other widgets, so what was hidden in them is shown again. */
const migrateHiddenWidgets = (hidden: HomeWidgetKey[], layoutVersion = 1): HomeWidgetKey[] =>
  layoutVersion >= HOME_LAYOUT_VERSION ? hidden : [...DEFAULT_HIDDEN_WIDGETS];

export const getHomePrefsStorageKey = (projectId: string | null): string =>
  `lorewick.homePrefs.${projectId ?? 'default'}`;

export function readHomePreferences(projectId: string | null): HomePreferences {
  return parseHomePreferences(readStoredHomePreferences(projectId));
}

/** Returns the stored JSON. As a string it can be compared, which `useSyncExternalStore` needs. */
export function readStoredHomePreferences(projectId: string | null): string | null {
  try {
    return localStorage.getItem(getHomePrefsStorageKey(projectId));
  } catch {
    return null;
  }
}

export function parseHomePreferences(stored: string | null): HomePreferences {
  let record: Record<string, unknown> | null = null;
  try {
    record = JSON.parse(stored ?? 'null');
  } catch {
    // Unreadable preferences count as none.
  }
  const version = typeof record?.layoutVersion === 'number' ? record.layoutVersion : undefined;
  return {
    pinnedManuscriptIds: sanitizePinnedManuscriptIds(record?.pinnedManuscriptIds),
    hiddenWidgets: migrateHiddenWidgets(sanitizeHiddenWidgets(record?.hiddenWidgets), version),
    layoutVersion: HOME_LAYOUT_VERSION,
  };
}

/** Notifies open home pages unless `emit` is false. Throws if local storage is full or disabled. */
export function writeHomePreferences(
  projectId: string | null,
  { pinnedManuscriptIds, hiddenWidgets }: HomePreferences,
  emit = true,
): void {
  const record: HomePreferences = {
    pinnedManuscriptIds: sanitizePinnedManuscriptIds(pinnedManuscriptIds),
    hiddenWidgets: sanitizeHiddenWidgets(hiddenWidgets),
    layoutVersion: HOME_LAYOUT_VERSION,
  };
  localStorage.setItem(getHomePrefsStorageKey(projectId), JSON.stringify(record));
  if (emit) window.dispatchEvent(new Event(HOME_PREFERENCES_CHANGED_EVENT));
}

/** Pins a book to the front of the shelf or unpins it, and removes the ids of deleted books. */
export function togglePinnedManuscript(
  projectId: string | null,
  bookId: string,
  books: readonly { id: string }[],
): void {
  const preferences = readHomePreferences(projectId);
  const pinned = new Set(preferences.pinnedManuscriptIds);
  if (!pinned.delete(bookId)) pinned.add(bookId);
  const pinnedManuscriptIds = books.map(({ id }) => id).filter((id) => pinned.has(id));
  writeHomePreferences(projectId, { ...preferences, pinnedManuscriptIds });
}
