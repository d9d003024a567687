import type { RichEntityType, RichFieldEdit, TagAssignmentEdit, TagEntityType } from '../../shared/records';
import { hasBookManuscript } from '../database/documents/read';
import { TagStore } from '../database/tags/store';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { applyEntityRichEdit, currentPlainValue, validateRichEntityEdit } from './richText/edit';
import { ENTITY_RICH_FIELDS } from './richText/sidecar';

/** Runs a synchronous change and saves it to disk. Call it in the write queue, which rolls back a failed save. */
export async function persistEntityMutation<T>(ws: WorkspaceDatabase, operation: () => T): Promise<T> {
  const result = ws.database.savepoint(operation);
  await ws.persist();
  return result;
}

/** What a record belongs to: a book, or the whole project if `manuscriptId` is null. */
interface Scope {
  projectId: string;
  manuscriptId: string | null;
}

/** Throws if a save puts a record into a book outside its project. A record whose book was deleted may keep it. */
export function checkChangedBook(
  ws: WorkspaceDatabase,
  { projectId, manuscriptId }: { projectId: string; manuscriptId?: string | null },
  stored: { manuscriptId: string | null } | null,
): void {
  if (!manuscriptId || manuscriptId === stored?.manuscriptId) return;
  if (!hasBookManuscript(ws, projectId, manuscriptId)) throw new Error('Book not found in this project.');
}

/** Throws unless the location belongs to the book of the record that points to it, or to the whole project. */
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

/** As `validateLocationPointer`, but accepts what is already stored, even if the location has left the book since. */
export function checkChangedLocationPointer(
  ws: WorkspaceDatabase,
  wanted: Scope & { locationId: string | null },
  stored: { manuscriptId: string | null; locationId: string | null } | null,
): void {
  const { locationId, projectId, manuscriptId } = wanted;
  if (stored?.locationId === locationId && stored.manuscriptId === manuscriptId) return;
  validateLocationPointer(ws, locationId, projectId, manuscriptId);
}

/** Whether a save updates an existing record. Without an id, it creates one. */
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
  /** Writes the row and returns its id. */
  write: (ws: WorkspaceDatabase, input: Input, stored: Stored | null) => string;
}

/** Saves a record that has a formatted field: first its row and tags, then the field. Returns the saved record. */
export function writeRichEntity<Input extends RichInput, Stored extends Scope & { id: string }>(
  ws: WorkspaceDatabase,
  input: Input,
  { entityType, read, write }: RichKind<Input, Stored>,
): Stored {
  const { richField } = input;
  const stored = isUpdate(input) ? read(ws, input.id) : null;
  if (richField) validateRichEntityEdit(ws, richField, entityType, input.projectId, stored);
  checkChangedBook(ws, input, stored);
  // The row keeps its old plain text for now: `applyEntityRichEdit` refuses the edit if that has changed.
  const { fieldKey } = ENTITY_RICH_FIELDS[entityType];
  const row = richField ? { ...input, [fieldKey]: currentPlainValue(ws, entityType, stored) } : input;
  const id = write(ws, row, stored);
  applyTagEdit(ws, input, entityType, id);
  if (richField) applyEntityRichEdit(ws, richField, entityType, read(ws, id));
  return read(ws, id);
}
