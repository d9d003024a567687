import type { LocationDeleteInput } from '../../../shared/records';
import { assertLocationHierarchy } from '../../../shared/storybible/locationHierarchy';
import type { WorkspaceDatabase } from '../../database/workspaceDatabase';
import { getLocations } from '../lists';
import { removeRecord } from '../removeRecord';
import { persistEntityMutation } from '../saveFrame';
import { allHierarchyLocations, getLocationById } from './tree';

export const deleteLocation = (ws: WorkspaceDatabase, { locationId, childStrategy }: LocationDeleteInput) =>
  persistEntityMutation(ws, () => {
    if (isPointedTo(ws, locationId)) throw new Error('LOCATION_REFERENCED');
    const { id, projectId, parentLocationId } = getLocationById(ws, locationId);
    const others = allHierarchyLocations(ws).filter((location) => location.id !== id);
    const children = others.filter((location) => location.parentLocationId === id);
    if (children.some((child) => child.projectId !== projectId))
      throw new Error('LOCATION_HIERARCHY_INVALID');
    if (children.length && !childStrategy) {
      throw new Error('Choose how to preserve this location’s sub-locations before deleting it.');
    }
    const newParentId = childStrategy === 'move_to_parent' ? parentLocationId : null;
    for (const { id: locationId, manuscriptId } of children) {
      assertLocationHierarchy({ locationId, projectId, manuscriptId, parentLocationId: newParentId }, others);
    }
    ws.database.run(
      'UPDATE locations SET parent_location_id = :parent, updated_at = :now WHERE parent_location_id = :id',
      { ':parent': newParentId, ':now': new Date().toISOString(), ':id': id },
    );
    removeRecord(ws, 'location', id);
    return getLocations(ws, projectId);
  });

/** Whether a character has its home at the location, or an event happens there. */
const isPointedTo = (ws: WorkspaceDatabase, id: string): boolean =>
  ws.database.number(
    `SELECT EXISTS (SELECT 1 FROM characters WHERE home_location_id = :id)
         OR EXISTS (SELECT 1 FROM timeline_events WHERE primary_location_id = :id)`,
    { ':id': id },
  ) === 1;
