import type { WorkspacePreferences } from '../../../shared/records';
import { readRemembered, remember } from '../../session/remembered';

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

const write = (projectId: string, definitions: readonly CustomFieldDef[]): void =>
  globalThis.localStorage?.setItem(
    CUSTOM_FIELDS_KEY,
    JSON.stringify({ ...readStore(), [projectId]: definitions }),
  );

/** The ids of fields that a library has had. One that it lacks now was removed on another computer. */
const SHARED_KEY = 'lorewick-shared-custom-fields';

const sharedIds = (): string[] => JSON.parse(readRemembered(SHARED_KEY) ?? '[]');

const rememberShared = (definitions: readonly CustomFieldDef[]): void =>
  remember(SHARED_KEY, JSON.stringify([...new Set([...sharedIds(), ...definitions.map(({ id }) => id)])]));

/** The library has a copy of the definitions, for the author's other computers. */
const copyToLibrary = (projectId: string, definitions: CustomFieldDef[]): void =>
  void window.lorewick.workspace.savePreferences({ customFields: { [projectId]: definitions } }).then(
    () => rememberShared(definitions),
    () => {}, // copied when the library is next opened
  );

/**
 * Returns what was stored: the first five definitions, or as many as there are already, because two computers may have
 * defined more together. Throws when the storage is full.
 */
export function saveStoryBibleCustomFieldDefinitions(
  projectId: string,
  definitions: readonly CustomFieldDef[],
): CustomFieldDef[] {
  const kept = definitions.slice(
    0,
    Math.max(MAX_FIELDS, readStoryBibleCustomFieldDefinitions(projectId).length),
  );
  write(projectId, kept);
  copyToLibrary(projectId, kept);
  return kept;
}

/**
 * Adds the definitions that an opened library has from another computer: without them, the texts in those fields would
 * be invisible here. The library gets those of this computer that it has never had.
 */
export function shareCustomFields(
  projectIds: readonly string[],
  inLibrary: WorkspacePreferences['customFields'],
): void {
  for (const id of projectIds) {
    const own = readStoryBibleCustomFieldDefinitions(id);
    const shared = inLibrary?.[id];
    if (Array.isArray(shared)) {
      const others = own.filter((field) => !shared.some((known) => known.id === field.id));
      write(id, [...shared, ...others]);
      rememberShared(shared);
      const unshared = others.filter((field) => !sharedIds().includes(field.id));
      if (unshared.length > 0) copyToLibrary(id, [...shared, ...unshared]);
    } else if (own.length > 0) copyToLibrary(id, own);
  }
}
