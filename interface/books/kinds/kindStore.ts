/** The kinds of book an author can choose from: the built-in ones, less those hidden here, and the author's own. */
import {
  type BuiltInBookManuscriptKind,
  CUSTOM_MANUSCRIPT_KIND_PREFIX,
  isBuiltInBookManuscriptKind,
  isCustomManuscriptKindId,
  MANUSCRIPT_KINDS,
} from '../../../shared/books/manuscriptKinds';
import type { CustomManuscriptKind } from '../../../shared/records';

export interface ManuscriptKindOption {
  id: string;
  label: string;
  description: string;
  custom: boolean;
  hidden?: boolean;
}

type WorkspaceKey = string | null | undefined;

export const CUSTOM_MANUSCRIPT_KINDS_CHANGED_EVENT = 'lorewick:custom-manuscript-kinds-changed';

const keyPart = (workspaceKey: WorkspaceKey) => workspaceKey?.trim() || 'default';
/** Backups copy both lists whole, so their keys and values stay as they are. */
export const customKindsKey = (key: WorkspaceKey) => `lorewick.customManuscriptKinds.v1:${keyPart(key)}`;
export const hiddenKindsKey = (key: WorkspaceKey) =>
  `lorewick.hiddenBuiltInManuscriptKinds.v1:${keyPart(key)}`;

function readList(key: string): unknown[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? '[]');
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

function writeList(key: string, list: unknown[], workspaceKey: WorkspaceKey): void {
  if (typeof localStorage === 'undefined') return;
  localStorage.setItem(key, JSON.stringify(list));
  notifyManuscriptKindsChanged(workspaceKey);
}

const notifyManuscriptKindsChanged = (workspaceKey: WorkspaceKey): boolean =>
  window.dispatchEvent(
    new CustomEvent(CUSTOM_MANUSCRIPT_KINDS_CHANGED_EVENT, {
      detail: { workspaceKey: workspaceKey ?? null },
    }),
  );

export function readCustomManuscriptKinds(workspaceKey: WorkspaceKey): CustomManuscriptKind[] {
  return readList(customKindsKey(workspaceKey)).flatMap((entry) => {
    const { id, label, description } = (entry ?? {}) as Record<string, unknown>;
    if (typeof id !== 'string' || !isCustomManuscriptKindId(id)) return [];
    if (typeof label !== 'string' || !label.trim()) return [];
    const text = typeof description === 'string' ? description.trim() : '';
    return [{ id, label: label.trim(), description: text }];
  });
}

const writeCustomManuscriptKinds = (workspaceKey: WorkspaceKey, kinds: CustomManuscriptKind[]): void =>
  writeList(customKindsKey(workspaceKey), kinds, workspaceKey);

/** A blank label or a foreign id changes nothing. */
export function upsertCustomManuscriptKind(
  workspaceKey: WorkspaceKey,
  { id, label, description }: CustomManuscriptKind,
): CustomManuscriptKind[] {
  const kinds = readCustomManuscriptKinds(workspaceKey);
  if (!label.trim() || !isCustomManuscriptKindId(id)) return kinds;
  const index = kinds.findIndex((kind) => kind.id === id);
  kinds[index < 0 ? kinds.length : index] = { id, label: label.trim(), description: description.trim() };
  writeCustomManuscriptKinds(workspaceKey, kinds);
  return kinds;
}

export function deleteCustomManuscriptKind(workspaceKey: WorkspaceKey, id: string): CustomManuscriptKind[] {
  const kinds = readCustomManuscriptKinds(workspaceKey).filter((kind) => kind.id !== id);
  writeCustomManuscriptKinds(workspaceKey, kinds);
  return kinds;
}

export const createCustomManuscriptKindId = (): string =>
  `${CUSTOM_MANUSCRIPT_KIND_PREFIX}${crypto.randomUUID()}`;

export const readHiddenBuiltInManuscriptKinds = (workspaceKey: WorkspaceKey): BuiltInBookManuscriptKind[] =>
  readList(hiddenKindsKey(workspaceKey)).filter(isBuiltInBookManuscriptKind);

const writeHiddenBuiltInManuscriptKinds = (workspaceKey: WorkspaceKey, ids: readonly string[]): void =>
  writeList(
    hiddenKindsKey(workspaceKey),
    [...new Set(ids.filter(isBuiltInBookManuscriptKind))],
    workspaceKey,
  );

/** Null when nothing would be left to choose from. */
export function hideBuiltInManuscriptKind(
  workspaceKey: WorkspaceKey,
  id: BuiltInBookManuscriptKind,
): BuiltInBookManuscriptKind[] | null {
  const hidden = readHiddenBuiltInManuscriptKinds(workspaceKey);
  if (hidden.includes(id)) return hidden;
  if (countSelectableBookManuscriptKinds(workspaceKey) <= 1) return null;
  const next = [...hidden, id];
  writeHiddenBuiltInManuscriptKinds(workspaceKey, next);
  return next;
}

export function restoreBuiltInManuscriptKind(
  workspaceKey: WorkspaceKey,
  id: string,
): BuiltInBookManuscriptKind[] {
  const hidden = readHiddenBuiltInManuscriptKinds(workspaceKey).filter((kind) => kind !== id);
  writeHiddenBuiltInManuscriptKinds(workspaceKey, hidden);
  return hidden;
}

function listSelectableBookManuscriptKinds(workspaceKey: WorkspaceKey): ManuscriptKindOption[] {
  const hidden = readHiddenBuiltInManuscriptKinds(workspaceKey);
  return [
    ...MANUSCRIPT_KINDS.filter(({ id }) => !hidden.includes(id)).map((kind) => ({ ...kind, custom: false })),
    ...readCustomManuscriptKinds(workspaceKey).map((kind) => ({ ...kind, custom: true })),
  ];
}

export const countSelectableBookManuscriptKinds = (workspaceKey: WorkspaceKey): number =>
  listSelectableBookManuscriptKinds(workspaceKey).length;

export const getDefaultSelectableBookManuscriptKind = (workspaceKey: WorkspaceKey): string =>
  listSelectableBookManuscriptKinds(workspaceKey)[0]?.id ?? 'novel';
