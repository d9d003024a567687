import { isFieldDefinition } from '../../../shared/nativeAuthorState';
import type { WorkspacePreferences } from '../../../shared/records';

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

/** Leaves out what a damaged or foreign library has brought: it could be neither shown nor backed up. */
const definitionsIn = (stored: unknown): CustomFieldDef[] =>
  Array.isArray(stored) ? stored.filter(isFieldDefinition) : [];

export function readStoryBibleCustomFieldDefinitions(projectId: string): CustomFieldDef[] {
  const store = readStore();
  return definitionsIn(Object.hasOwn(store, projectId) && store[projectId]);
}

const write = (projectId: string, definitions: readonly CustomFieldDef[]): void =>
  globalThis.localStorage?.setItem(
    CUSTOM_FIELDS_KEY,
    JSON.stringify({ ...readStore(), [projectId]: definitions }),
  );

/** The library has a copy of the definitions, for the author's other computers. */
const copyToLibrary = (customFields: WorkspacePreferences['customFields']): void =>
  void window.lorewick.workspace.savePreferences({ customFields }).catch(() => {}); // the next opening adds new fields

/**
 * Returns what was stored: the first five definitions, or as many as there are already, because two computers may have
 * defined more together. Throws when the storage is full.
 */
export function saveStoryBibleCustomFieldDefinitions(
  projectId: string,
  definitions: readonly CustomFieldDef[],
): CustomFieldDef[] {
  const before = readStoryBibleCustomFieldDefinitions(projectId);
  const kept = definitions.slice(0, Math.max(MAX_FIELDS, before.length));
  write(projectId, kept);
  const removed = before.filter(({ id }) => !kept.some((field) => field.id === id));
  copyToLibrary({ ...Object.fromEntries(removed.map(({ id }) => [id, []])), [projectId]: kept });
  return kept;
}

/**
 * Adds the definitions that an opened library has from another computer: without them, the texts in those fields would
 * be invisible here. The library gets those of this computer, except for fields that were removed on another one.
 */
export function shareCustomFields(
  projectIds: readonly string[],
  inLibrary: WorkspacePreferences['customFields'],
): void {
  for (const projectId of projectIds) {
    const own = readStoryBibleCustomFieldDefinitions(projectId);
    const shared = definitionsIn(inLibrary?.[projectId]);
    const unshared = own.filter(({ id }) => !inLibrary?.[id] && !shared.some((field) => field.id === id));
    const all = [...shared, ...unshared];
    if (shared.length > 0 || Object.hasOwn(readStore(), projectId)) write(projectId, all);
    if (unshared.length > 0) copyToLibrary({ [projectId]: all });
  }
}
