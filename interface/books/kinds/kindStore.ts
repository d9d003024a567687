/** The kinds of books to choose from, in local storage: built-in ones that aren't hidden, and the author's own. */
import {
  type BuiltInBookManuscriptKind,
  CUSTOM_MANUSCRIPT_KIND_PREFIX,
  isBuiltInBookManuscriptKind,
  isCustomManuscriptKindId,
  MANUSCRIPT_KINDS,
} from '../../../shared/books/manuscriptKinds';
import type { CustomManuscriptKind } from '../../../shared/records';

/**
 * One entry of a kind picker. `custom` tells the author's own kinds from the built-in ones, since
 * both come in the same list.
 */
export interface ManuscriptKindOption {
  id: string;
  label: string;
  description: string;
  custom: boolean;
  hidden?: boolean;
}

/**
 * Null, undefined and a blank path all mean the same store, because `keyPart` turns each of them
 * into "default".
 */
type DatabasePath = string | null | undefined;

/**
 * Sent on `window` after each write of either list. It reaches listeners in this window only, and
 * they must read the lists again, as the event carries just the database path.
 */
export const CUSTOM_MANUSCRIPT_KINDS_CHANGED_EVENT = 'lorewick:custom-manuscript-kinds-changed';

/**
 * Surrounding spaces don't make a separate store: " /a.db " and "/a.db" give the same key, and "
 * " gives "default".
 */
const keyPart = (databasePath: DatabasePath) => databasePath?.trim() || 'default';
/** Backups contain the author's own kinds and the hidden ones, so the format of both lists must not change. */
export const customKindsKey = (key: DatabasePath) => `lorewick.customManuscriptKinds.v1:${keyPart(key)}`;
export const hiddenKindsKey = (key: DatabasePath) =>
  `lorewick.hiddenBuiltInManuscriptKinds.v1:${keyPart(key)}`;

/**
 * Returns the stored entries unchecked, so each caller filters them itself. Broken JSON, or no
 * `localStorage` at all, counts as an empty list instead of an error.
 */
function readList(key: string): unknown[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? '[]');
    // Valid JSON can still be something other than a list: "{}" or "null" gives an empty list
    // here.
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

/**
 * Stores first and notifies second: listeners run during the dispatch and read the storage again,
 * so the other order would show them the old list. If `setItem` throws, for example because the
 * storage is full, the caller gets the error and no event is sent.
 */
function writeList(key: string, list: unknown[], databasePath: DatabasePath): void {
  if (typeof localStorage === 'undefined') return;
  localStorage.setItem(key, JSON.stringify(list));
  notifyManuscriptKindsChanged(databasePath);
}

/**
 * The listeners have run by the time this returns. An undefined path is sent as null, so `detail`
 * has one form for "no path".
 */
const notifyManuscriptKindsChanged = (databasePath: DatabasePath): boolean =>
  window.dispatchEvent(
    new CustomEvent(CUSTOM_MANUSCRIPT_KINDS_CHANGED_EVENT, {
      detail: { databasePath: databasePath ?? null },
    }),
  );

/**
 * Checks each stored entry and drops unusable ones without an error. For example, an entry with a
 * proper id and the label " Saga " comes back with the label "Saga", but one with the label "  "
 * is left out.
 */
export function readCustomManuscriptKinds(databasePath: DatabasePath): CustomManuscriptKind[] {
  return readList(customKindsKey(databasePath)).flatMap((entry) => {
    // Destructuring null would throw, so a null entry becomes an empty object and then fails the
    // check of its id.
    const { id, label, description } = (entry ?? {}) as Record<string, unknown>;
    // The id must be that of a custom kind, so a stored entry can't take the place of a built-in
    // one.
    if (typeof id !== 'string' || !isCustomManuscriptKindId(id)) return [];
    if (typeof label !== 'string' || !label.trim()) return [];
    const text = typeof description === 'string' ? description.trim() : '';
    return [{ id, label: label.trim(), description: text }];
  });
}

const writeCustomManuscriptKinds = (databasePath: DatabasePath, kinds: CustomManuscriptKind[]): void =>
  writeList(customKindsKey(databasePath), kinds, databasePath);

/** Adds or replaces one of the author's own kinds. Ignores a blank label, and the id of a built-in kind. */
export function upsertCustomManuscriptKind(
  databasePath: DatabasePath,
  { id, label, description }: CustomManuscriptKind,
): CustomManuscriptKind[] {
  // This is a fresh array on each call, so it can be changed in place below. Entries that the
  // reader dropped also disappear from storage with the next write.
  const kinds = readCustomManuscriptKinds(databasePath);
  if (!label.trim() || !isCustomManuscriptKindId(id)) return kinds;
  const index = kinds.findIndex((kind) => kind.id === id);
  // A known id keeps its place in the list, and a new one goes to the end: with three kinds and no
  // match, `index` is -1 and the kind is written to position 3.
  kinds[index < 0 ? kinds.length : index] = { id, label: label.trim(), description: description.trim() };
  writeCustomManuscriptKinds(databasePath, kinds);
  return kinds;
}

/**
 * Deleting an unknown id leaves the kinds as they are, but still writes the list and sends the
 * event. Books that have the deleted kind aren't touched here.
 */
export function deleteCustomManuscriptKind(databasePath: DatabasePath, id: string): CustomManuscriptKind[] {
  const kinds = readCustomManuscriptKinds(databasePath).filter((kind) => kind.id !== id);
  writeCustomManuscriptKinds(databasePath, kinds);
  return kinds;
}

/**
 * The new id must pass `isCustomManuscriptKindId`, or `upsertCustomManuscriptKind` ignores the
 * kind; hence the shared prefix.
 */
export const createCustomManuscriptKindId = (): string =>
  `${CUSTOM_MANUSCRIPT_KIND_PREFIX}${crypto.randomUUID()}`;

/**
 * Stored values that aren't ids of built-in kinds are dropped, so callers can rely on the type.
 */
export const readHiddenBuiltInManuscriptKinds = (databasePath: DatabasePath): BuiltInBookManuscriptKind[] =>
  readList(hiddenKindsKey(databasePath)).filter(isBuiltInBookManuscriptKind);

/**
 * The set keeps each id once, in the order of its first appearance.
 */
const writeHiddenBuiltInManuscriptKinds = (databasePath: DatabasePath, ids: readonly string[]): void =>
  writeList(
    hiddenKindsKey(databasePath),
    [...new Set(ids.filter(isBuiltInBookManuscriptKind))],
    databasePath,
  );

/** Returns null, and hides nothing, if it is the last kind to choose from. */
export function hideBuiltInManuscriptKind(
  databasePath: DatabasePath,
  id: BuiltInBookManuscriptKind,
): BuiltInBookManuscriptKind[] | null {
  const hidden = readHiddenBuiltInManuscriptKinds(databasePath);
  // This comes before the count, so hiding a kind twice gives the unchanged list, not null, even
  // when only one kind is left to choose from.
  if (hidden.includes(id)) return hidden;
  // The author's own kinds count too. With two kinds left, one can still be hidden; with one left,
  // the answer is null.
  if (countSelectableBookManuscriptKinds(databasePath) <= 1) return null;
  const next = [...hidden, id];
  writeHiddenBuiltInManuscriptKinds(databasePath, next);
  return next;
}

/**
 * Takes any string: an id that isn't hidden leaves the list as it is, though it is still written
 * and the event is sent.
 */
export function restoreBuiltInManuscriptKind(
  databasePath: DatabasePath,
  id: string,
): BuiltInBookManuscriptKind[] {
  const hidden = readHiddenBuiltInManuscriptKinds(databasePath).filter((kind) => kind !== id);
  writeHiddenBuiltInManuscriptKinds(databasePath, hidden);
  return hidden;
}

/**
 * Built-in kinds come first, in the order of `MANUSCRIPT_KINDS`, then the author's own in stored
 * order. `getDefaultSelectableBookManuscriptKind` takes the first entry, so this order also
 * decides the default.
 */
function listSelectableBookManuscriptKinds(databasePath: DatabasePath): ManuscriptKindOption[] {
  const hidden = readHiddenBuiltInManuscriptKinds(databasePath);
  return [
    ...MANUSCRIPT_KINDS.filter(({ id }) => !hidden.includes(id)).map((kind) => ({ ...kind, custom: false })),
    ...readCustomManuscriptKinds(databasePath).map((kind) => ({ ...kind, custom: true })),
  ];
}

export const countSelectableBookManuscriptKinds = (databasePath: DatabasePath): number =>
  listSelectableBookManuscriptKinds(databasePath).length;

/**
 * Hiding the first built-in kind makes the next visible one the default. If the list is empty, the
 * answer is "novel".
 */
export const getDefaultSelectableBookManuscriptKind = (databasePath: DatabasePath): string =>
  listSelectableBookManuscriptKinds(databasePath)[0]?.id ?? 'novel';
