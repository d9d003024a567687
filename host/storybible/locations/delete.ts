/*
 * Deletes a location and first gives its direct children a new parent. All checks come before the
 * first write: nobody may use the location, its children must be of the same project, and the new
 * hierarchy must be valid. Deeper descendants keep their own parents.
 */
import type { LocationDeleteInput } from '../../../shared/records';
import { assertLocationHierarchy } from '../../../shared/storybible/locationHierarchy';
import type { WorkspaceDatabase } from '../../database/workspaceDatabase';
import { getLocations } from '../lists';
import { removeRecord } from '../removeRecord';
import { persistEntityMutation } from '../saveFrame';
import { nameUsers } from './references';
import { allHierarchyLocations, getLocationById } from './tree';

export const deleteLocation = (ws: WorkspaceDatabase, { locationId, childStrategy }: LocationDeleteInput) =>
  persistEntityMutation(ws, () => {
    // A character's home or an event's primary place blocks the deletion, whatever strategy is
    // chosen for the children.
    const users = nameUsers(ws, [locationId]);
    if (users) throw new Error(`LOCATION_REFERENCED${users}`);
    const { id, projectId, parentLocationId } = getLocationById(ws, locationId);
    const others = allHierarchyLocations(ws).filter((location) => location.id !== id);
    const children = others.filter((location) => location.parentLocationId === id);
    // The update below selects by parent alone, so a child in another project would be changed
    // along with the rest.
    if (children.some((child) => child.projectId !== projectId))
      throw new Error('LOCATION_HIERARCHY_INVALID');
    if (children.length && !childStrategy) {
      throw new Error('Choose how to preserve this location’s sub-locations before deleting it.');
    }
    // With town > inn > bar, deleting inn puts bar below town for `move_to_parent` and at the top
    // level otherwise.
    const newParentId = childStrategy === 'move_to_parent' ? parentLocationId : null;
    for (const { id: locationId, manuscriptId } of children) {
      assertLocationHierarchy({ locationId, projectId, manuscriptId, parentLocationId: newParentId }, others);
    }
    // Runs before the removal, while the children can still be found by the old parent id.
    ws.database.run(
      'UPDATE locations SET parent_location_id = :parent, updated_at = :now WHERE parent_location_id = :id',
      { ':parent': newParentId, ':now': new Date().toISOString(), ':id': id },
    );
    removeRecord(ws, 'location', id);
    return getLocations(ws, projectId);
  });
