/*
 * Moves a location with its whole subtree to another book, parent or both. The write is separate
 * from the mutation frame, so `saveLocation` can run it inside its own frame. Everything is
 * checked before a single UPDATE changes the rows.
 */
import type { LocationMoveInput } from '../../../shared/records';
import { getLocationDescendantIds } from '../../../shared/storybible/locationHierarchy';
import { hasBookManuscript } from '../../database/documents/read';
import type { WorkspaceDatabase } from '../../database/workspaceDatabase';
import { getLocations } from '../lists';
import { persistEntityMutation } from '../saveFrame';
import { validateLocationScopeReferences } from './references';
import { assertLocationProposal, getLocationById } from './tree';

/** Moves a location to another parent or book, together with its descendants. */
export function writeLocationMove(ws: WorkspaceDatabase, input: LocationMoveInput): void {
  const { projectId, locationId } = input;
  // An empty string counts as no book, and likewise as no parent below.
  const manuscriptId = input.manuscriptId || null;
  const parentLocationId = input.parentLocationId || null;
  const locations = getLocations(ws, projectId);
  if (!locations.some(({ id }) => id === locationId)) {
    throw new Error('Location was not found in this project.');
  }
  if (manuscriptId && !hasBookManuscript(ws, projectId, manuscriptId)) {
    throw new Error('Target book was not found in this project.');
  }
  // The location and all its descendants, since they change book together.
  const ids = [locationId, ...getLocationDescendantIds(locationId, locations)];
  assertLocationProposal(ws, { locationId, projectId, manuscriptId, parentLocationId, moveSubtree: true });
  // Gets all the ids, because a reference to a descendant can forbid the move as well.
  validateLocationScopeReferences(ws, ids, manuscriptId);
  // Descendants keep their parent, and rows that would not change keep their update time. Moving
  // town within its book writes town alone; moving it from a to b also writes inn. `IS NOT`
  // compares NULL like a value, where `<>` would skip locations of no book.
  ws.database.run(
    `UPDATE locations SET manuscript_id = :book, updated_at = :now,
       parent_location_id = iif(id = :moved, :parent, parent_location_id)
     WHERE project_id = :projectId AND id IN (SELECT value FROM json_each(:ids))
       AND (manuscript_id IS NOT :book OR (id = :moved AND parent_location_id IS NOT :parent))`,
    {
      ':projectId': projectId,
      ':ids': JSON.stringify(ids),
      ':moved': locationId,
      ':parent': parentLocationId,
      ':book': manuscriptId,
      ':now': new Date().toISOString(),
    },
  );
}

export const moveLocation = (ws: WorkspaceDatabase, input: LocationMoveInput) =>
  persistEntityMutation(ws, () => {
    writeLocationMove(ws, input);
    // Read after the write, so the caller receives the new state.
    return { location: getLocationById(ws, input.locationId), locations: getLocations(ws, input.projectId) };
  });
