import type { RichEntityType, RichFieldEdit, TagAssignmentEdit, TagEntityType } from '../../shared/records';
import { hasBookManuscript } from '../database/documents/read';
import { TagStore } from '../database/tags/store';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { applyEntityRichEdit, currentPlainValue, validateRichEntityEdit } from './richText/edit';
import { ENTITY_RICH_FIELDS } from './richText/sidecar';

/** Makes a change whole or not at all, and writes it to disk. `operation` must not wait for anything. */
export async function persistEntityMutation<T>(ws: WorkspaceDatabase, operation: () => T): Promise<T> {
  const result = ws.database.savepoint(operation);
  await ws.persist();
  return result;
}

/** Where a record stands: in a book, or with null in the whole project. */
interface Scope {
  projectId: string;
  manuscriptId: string | null;
}

/** A record belongs to a book of its project. One whose book was deleted stays there until the author chooses another. */
export function checkChangedBook(
  ws: WorkspaceDatabase,
  { projectId, manuscriptId }: { projectId: string; manuscriptId?: string | null },
  stored: { manuscriptId: string | null } | null,
): void {
  if (!manuscriptId || manuscriptId === stored?.manuscriptId) return;
  if (!hasBookManuscript(ws, projectId, manuscriptId)) throw new Error('Book not found in this project.');
}

/** A record may point to a location of its own book or to one that the whole project shares. */
function validateLocationPointer(
  ws: WorkspaceDatabase,
  id: string | null,
  projectId: string,
  manuscriptId: string | null,
): void {
  if (!id) return;
  const isInReach = ws.database.number(
    `SELECT count(*) FROM locations WHERE id = :id AND project_id = :projectId
       AND (manuscript_id IS NULL OR manuscript_id = :book)`,
    { ':id': id, ':projectId': projectId, ':book': manuscriptId },
  );
  if (!isInReach) throw new Error('LOCATION_SCOPE_INVALID');
}

/** As `validateLocationPointer`, but leaves alone what a save does not change, even when it is out of reach. */
export function checkChangedLocationPointer(
  ws: WorkspaceDatabase,
  wanted: Scope & { locationId: string | null },
  stored: { manuscriptId: string | null; locationId: string | null } | null,
): void {
  const { locationId, projectId, manuscriptId } = wanted;
  if (stored?.locationId === locationId && stored.manuscriptId === manuscriptId) return;
  validateLocationPointer(ws, locationId, projectId, manuscriptId);
}

/** Whether a save changes a record; without an id it makes one. */
export const isUpdate = <Input extends { id?: string | null }>(
  input: Input,
): input is Input & { id: string } => input.id !== undefined && input.id !== null;

interface TaggedInput {
  id?: string | null;
  projectId: string;
  tagEdit?: TagAssignmentEdit;
}

/** Applies the tag edit that came with a save to the record `savedId`, whose row is written already. */
export function applyTagEdit(
  ws: WorkspaceDatabase,
  { id = null, projectId, tagEdit }: TaggedInput,
  entityType: TagEntityType,
  savedId: string,
): void {
  if (tagEdit) new TagStore(ws).applyAssignmentEdit(tagEdit, entityType, savedId, projectId, id);
}

type RichInput = TaggedInput & { manuscriptId?: string | null; richField?: RichFieldEdit };

interface RichKind<Input, Stored> {
  entityType: RichEntityType;
  read: (ws: WorkspaceDatabase, id: string) => Stored;
  /** Writes the row and answers its id. */
  write: (ws: WorkspaceDatabase, input: Input, stored: Stored | null) => string;
}

/** Saves a record that has a formatted field: its row, its tags, then the field. Answers it as it is now. */
export function writeRichEntity<Input extends RichInput, Stored extends Scope & { id: string }>(
  ws: WorkspaceDatabase,
  input: Input,
  { entityType, read, write }: RichKind<Input, Stored>,
): Stored {
  const { richField } = input;
  const stored = isUpdate(input) ? read(ws, input.id) : null;
  if (richField) validateRichEntityEdit(ws, richField, entityType, input.projectId, stored);
  checkChangedBook(ws, input, stored);
  // The field is written last, over the plain text that the edit started from: until then that must stay.
  const { fieldKey } = ENTITY_RICH_FIELDS[entityType];
  const row = richField ? { ...input, [fieldKey]: currentPlainValue(ws, entityType, stored) } : input;
  const id = write(ws, row, stored);
  applyTagEdit(ws, input, entityType, id);
  if (richField) applyEntityRichEdit(ws, richField, entityType, read(ws, id));
  return read(ws, id);
}
