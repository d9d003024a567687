import {
  assertLocationHierarchy,
  type LocationHierarchyProposal,
  type LocationHierarchyRow,
} from '../../../shared/storybible/locationHierarchy';
import { mapLocation } from '../../database/rows/mappers';
import { nullableString } from '../../database/rows/readers';
import type { WorkspaceDatabase } from '../../database/workspaceDatabase';
import { recordReaders } from '../rows';

export const { byId: getLocationById, latest: getLatestLocation } = recordReaders(
  'locations',
  'Location',
  mapLocation,
);

/** All locations of the workspace, each with its project, book and parent. */
export const allHierarchyLocations = (ws: WorkspaceDatabase): LocationHierarchyRow[] =>
  ws.database.rows('SELECT id, project_id, manuscript_id, parent_location_id FROM locations').map((row) => ({
    id: String(row.id),
    projectId: String(row.project_id),
    manuscriptId: nullableString(row.manuscript_id),
    parentLocationId: nullableString(row.parent_location_id),
  }));

export const assertLocationProposal = (
  ws: WorkspaceDatabase,
  proposal: LocationHierarchyProposal,
  allowUnchangedLegacyScope = false,
): void => assertLocationHierarchy(proposal, allHierarchyLocations(ws), allowUnchangedLegacyScope);
