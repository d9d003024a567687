import type { RichEntityType, RichFieldEdit } from '../../../shared/records';
import type { WorkspaceDatabase } from '../../database/workspaceDatabase';
import { ENTITY_RICH_FIELDS } from './sidecar';
import { getEntityRichText, sameExpectation } from './store';

interface Owner {
  id: string;
  projectId: string;
  manuscriptId: string | null;
}

const targetOf = (ws: WorkspaceDatabase, entityType: RichEntityType, owner: Owner) => ({
  workspacePath: ws.workspacePath,
  entityType,
  entityId: owner.id,
  fieldKey: ENTITY_RICH_FIELDS[entityType].fieldKey,
  projectId: owner.projectId,
  manuscriptId: owner.manuscriptId,
});

const resolveFor = (ws: WorkspaceDatabase, entityType: RichEntityType, owner: Owner) =>
  getEntityRichText(ws).resolve(targetOf(ws, entityType, owner));

/** The stored plain text of a formatted field. Null must stay null, or `applyEntityRichEdit` refuses the edit. */
export const currentPlainValue = (
  ws: WorkspaceDatabase,
  entityType: RichEntityType,
  stored: Owner | null,
): string | null => (stored ? resolveFor(ws, entityType, stored).plainValue : '');

/** Checks the edit that comes with a save, before the record is written; `stored` is null for a new record. */
export function validateRichEntityEdit(
  ws: WorkspaceDatabase,
  edit: RichFieldEdit,
  entityType: RichEntityType,
  projectId: string,
  stored: Owner | null,
): void {
  const { workspacePath, html, expected, originalManuscriptId } = edit;
  if (workspacePath !== ws.workspacePath || (html !== undefined && typeof html !== 'string')) {
    throw new Error('Rich field workspace changed.');
  }
  if (!stored) {
    if (expected || originalManuscriptId !== null) throw new Error('Invalid new rich entity state.');
    return;
  }
  if (stored.projectId !== projectId || stored.manuscriptId !== originalManuscriptId) {
    throw new Error('Rich field scope changed.');
  }
  if (!sameExpectation(expected, resolveFor(ws, entityType, stored).expected)) {
    throw new Error('Rich field changed. Reload before saving.');
  }
}

/** Writes the formatted field of a record that was just saved. */
export function applyEntityRichEdit(
  ws: WorkspaceDatabase,
  { html, expected, confirmRecovery }: RichFieldEdit,
  entityType: RichEntityType,
  saved: Owner,
): void {
  if (html === undefined) return;
  const target = targetOf(ws, entityType, saved);
  const store = getEntityRichText(ws);
  store.applySave({
    ...target,
    html,
    expected: expected ?? store.resolve(target).expected,
    confirmRecovery,
  });
}
