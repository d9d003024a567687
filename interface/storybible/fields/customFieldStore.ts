/** A custom field that the author defined for a project. `localStorage` holds those of all projects under one key. */
export interface CustomFieldDef {
  /** Records store the field's value under this id, so it is never reused. */
  id: string;
  label: string;
  appliesTo: 'character' | 'location' | 'both';
}

export const MAX_FIELDS = 5;

export const CUSTOM_FIELDS_KEY = 'lorewick-story-bible-custom-field-defs';

function readStore(): Record<string, CustomFieldDef[]> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(CUSTOM_FIELDS_KEY) ?? '{}');
    return stored && typeof stored === 'object' && !Array.isArray(stored)
      ? (stored as Record<string, CustomFieldDef[]>)
      : {};
  } catch {
    return {};
  }
}

export function readStoryBibleCustomFieldDefinitions(projectId: string): CustomFieldDef[] {
  const store = readStore();
  const definitions = Object.hasOwn(store, projectId) ? store[projectId] : [];
  return Array.isArray(definitions) ? definitions : [];
}

/** Returns what was stored: the first five definitions. Throws when the storage is full. */
export function saveStoryBibleCustomFieldDefinitions(
  projectId: string,
  definitions: readonly CustomFieldDef[],
): CustomFieldDef[] {
  const kept = definitions.slice(0, MAX_FIELDS);
  globalThis.localStorage?.setItem(CUSTOM_FIELDS_KEY, JSON.stringify({ ...readStore(), [projectId]: kept }));
  return kept;
}
