/*
 * Creates or updates a location in one mutation: edit guard, optional move of the subtree, the
 * row, its tags, then a link to a document. The row is built from the stored record overlaid with
 * the given fields, so an update may be partial. The id that the row step returns, new or
 * existing, is the one that gets the tags and the link.
 */
import type { LocationRecord, LocationSaveInput } from '../../../shared/records';
import { LOCATION_TEXTS } from '../../../shared/storybible/recordFields';
import { hasBookManuscript, requireDocumentNode } from '../../database/documents/read';
import type { WorkspaceDatabase } from '../../database/workspaceDatabase';
import { writeLink } from '../links';
import { getLocations } from '../lists';
import { fieldsOf, givenFields, writeRow } from '../rows';
import { applyTagEdit, isUpdate, persistEntityMutation } from '../saveFrame';
import { writeLocationMove } from './move';
import { validateLocationScopeReferences } from './references';
import { assertLocationProposal, getLocationById } from './tree';

export const saveLocation = (ws: WorkspaceDatabase, input: LocationSaveInput) =>
  persistEntityMutation(ws, () => {
    const { projectId, manuscriptId = null, parentLocationId = null, linkDocumentId } = input;
    checkEditGuard(ws, input);
    // The move goes first, so that `writeLocation` finds the location and its children already in
    // the new book. In the other order, the change of book would be refused for leaving children
    // behind. Here an omitted book or parent means none, whereas a plain update keeps the stored
    // one.
    if (isUpdate(input) && input.moveSubtree) {
      writeLocationMove(ws, { projectId, locationId: input.id, manuscriptId, parentLocationId });
    }
    const id = writeLocation(ws, input);
    applyTagEdit(ws, input, 'location', id);
    if (linkDocumentId) linkToDocument(ws, projectId, linkDocumentId, id);
    return { location: getLocationById(ws, id), locations: getLocations(ws, projectId) };
  });

/** Throws if the location has changed since the editor loaded it. */
function checkEditGuard(ws: WorkspaceDatabase, { id, projectId, editGuard }: LocationSaveInput): void {
  // The guard is optional; a save without it overwrites whatever is stored.
  if (!editGuard) return;
  // Searched within the project, so a location that is new, deleted or of another project is not
  // found and fails below.
  const stored = getLocations(ws, projectId).find((location) => location.id === id);
  if (editGuard.workspacePath !== ws.workspacePath || !stored) throw new Error('LOCATION_OWNER_CHANGED');
  // Compares the records as text, including the order of their keys, so `original` must be the
  // record just as it was read.
  if (JSON.stringify(stored) !== JSON.stringify(editGuard.original)) throw new Error('LOCATION_CONFLICT');
}

function linkToDocument(
  ws: WorkspaceDatabase,
  projectId: string,
  documentId: string,
  locationId: string,
): void {
  // A document of another project must not be linked to this location.
  if (requireDocumentNode(ws, documentId).projectId !== projectId) throw new Error('LOCATION_SCOPE_INVALID');
  writeLink(ws, {
    projectId,
    sourceType: 'document',
    sourceId: documentId,
    targetType: 'location',
    targetId: locationId,
    relation: 'appears_in',
  });
}

/** Writes a location unless `findNamesake` finds it. Returns its id. An update keeps fields that the input omits. */
function writeLocation(ws: WorkspaceDatabase, input: LocationSaveInput): string {
  const { projectId } = input;
  const stored = isUpdate(input) ? getLocationById(ws, input.id) : null;
  // Given fields win over stored ones. For a new location there is nothing stored, and the input
  // stands alone.
  const location: LocationSaveInput = { ...stored, ...givenFields(input) };
  const name = location.name?.trim();
  if (!name) throw new Error('LOCATION_NAME_REQUIRED');
  if (!ws.database.number('SELECT count(*) FROM projects WHERE id = :id', { ':id': projectId })) {
    throw new Error('LOCATION_OWNER_CHANGED');
  }
  const manuscriptId = location.manuscriptId || null;
  const parentLocationId = location.parentLocationId || null;
  // The book is looked up only if it changes, so an edit that keeps the book skips this check.
  const isNewBook = manuscriptId !== null && manuscriptId !== stored?.manuscriptId;
  if (isNewBook && !hasBookManuscript(ws, projectId, manuscriptId)) throw new Error('LOCATION_SCOPE_INVALID');
  const namesake = !stored && input.linkDocumentId && findNamesake(ws, projectId, manuscriptId, name);
  // Returns before anything is written: the namesake keeps its fields, and the caller links it to
  // the document.
  if (namesake) return namesake.id;
  if (stored) {
    // Needed for a change of book without `moveSubtree`; after a subtree move the location is
    // already in the book and nothing is left to check.
    validateLocationScopeReferences(ws, [stored.id], manuscriptId);
    if (stored.projectId !== projectId) throw new Error('Location does not belong to this project.');
  }
  assertLocationProposal(
    ws,
    { locationId: stored?.id ?? null, projectId, manuscriptId, parentLocationId },
    true,
  );
  // Values come from the merged `location`, so the defaults are for fields that neither the input
  // nor the stored record supplies. The two JSON columns fall back to an empty list and an empty
  // object.
  return writeRow(ws.database, 'locations', input, {
    manuscriptId,
    parentLocationId,
    name,
    ...fieldsOf(location, LOCATION_TEXTS, ''),
    ...fieldsOf(location, ['locationType'], 'other'),
    ...fieldsOf(location, ['placeStatus'], 'intact'),
    ...fieldsOf(location, ['color'], '#22d3ee'),
    ...fieldsOf(location, ['imageMediaId'], null),
    timelineEventIds: JSON.stringify(location.timelineEventIds ?? []),
    customFields: JSON.stringify(location.customFields ?? {}),
  });
}

/** The book's location of that name. An author who creates a location from a text gets this one, not a second. */
const findNamesake = (
  ws: WorkspaceDatabase,
  projectId: string,
  manuscriptId: string | null,
  name: string,
): LocationRecord | undefined =>
  getLocations(ws, projectId).find(
    (location) =>
      location.manuscriptId === manuscriptId &&
      location.name.toLocaleLowerCase() === name.toLocaleLowerCase(),
  );
