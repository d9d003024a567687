import { pushAll } from '../lists';
import type { LocationRecord } from '../records';

/** The fields of a location that determine its position in the tree of locations. */
export type LocationHierarchyRow = Pick<
  LocationRecord,
  'id' | 'projectId' | 'manuscriptId' | 'parentLocationId'
>;

/** The position that a location is to get in the tree. `locationId` is null for a new location. */
export interface LocationHierarchyProposal {
  locationId: string | null;
  projectId: string;
  manuscriptId: string | null;
  parentLocationId: string | null;
  /** The descendants move into the location's new book too. */
  moveSubtree?: boolean;
}

export interface LocationHierarchyIssue {
  kind: 'missing' | 'project' | 'scope' | 'cycle';
  /** The location at fault, which may be the edited one, a descendant or an ancestor. */
  locationId: string;
  parentId: string | null;
}

export interface LocationHierarchyResult {
  valid: boolean;
  editedLocationId: string | null;
  issues: LocationHierarchyIssue[];
  /** The edited location, then its descendants. */
  affectedIds: string[];
  /** The position is unchanged, and its only fault is one that older versions allowed: a parent of another book. */
  unchangedLegacyScope: boolean;
}

const NEW_LOCATION = '$new-location';

export function getLocationDescendantIds(
  locationId: string,
  rows: readonly LocationHierarchyRow[],
): string[] {
  const children = new Map<string, string[]>();
  for (const { id, parentLocationId } of rows) {
    if (!parentLocationId) continue;
    const siblings = children.get(parentLocationId);
    if (siblings) siblings.push(id);
    else children.set(parentLocationId, [id]);
  }
  const found = new Set([locationId]);
  const waiting = [...(children.get(locationId) ?? [])];
  for (let id = waiting.pop(); id !== undefined; id = waiting.pop()) {
    if (found.has(id)) continue;
    found.add(id);
    pushAll(waiting, children.get(id) ?? []);
  }
  found.delete(locationId);
  return [...found];
}

/** Returns the faults that the location, its ancestors and its descendants would have at the proposed position. */
export function validateLocationHierarchy(
  proposal: LocationHierarchyProposal,
  rows: readonly LocationHierarchyRow[],
): LocationHierarchyResult {
  const { locationId, projectId, manuscriptId, parentLocationId, moveSubtree } = proposal;
  const editedId = locationId ?? NEW_LOCATION;
  const placed = new Map(rows.map((row) => [row.id, row]));
  const stored = placed.get(editedId);
  const descendants = getLocationDescendantIds(editedId, rows);
  const issues: LocationHierarchyIssue[] = [];

  if (locationId && !stored) issues.push({ kind: 'missing', locationId, parentId: null });
  if (stored && stored.projectId !== projectId)
    issues.push({ kind: 'project', locationId: editedId, parentId: null });
  placed.set(editedId, { id: editedId, projectId, manuscriptId, parentLocationId });
  for (const id of moveSubtree ? descendants : []) {
    const row = placed.get(id);
    if (!row) continue;
    if (row.projectId !== projectId)
      issues.push({ kind: 'project', locationId: id, parentId: row.parentLocationId });
    placed.set(id, { ...row, manuscriptId });
  }

  const affectedIds = [editedId, ...descendants];
  pushAll(issues, findFaultyLinks(affectedIds, placed));
  const staysInPlace =
    stored?.projectId === projectId &&
    stored.manuscriptId === manuscriptId &&
    stored.parentLocationId === parentLocationId;
  return {
    valid: issues.length === 0,
    editedLocationId: locationId,
    issues: withoutRepeats(issues),
    affectedIds,
    unchangedLegacyScope:
      staysInPlace && !moveSubtree && issues.length > 0 && issues.every(({ kind }) => kind === 'scope'),
  };
}

/** Checks the ancestors of each location, up to the top level. Locations that were checked before are skipped. */
function findFaultyLinks(
  ids: readonly string[],
  placed: ReadonlyMap<string, LocationHierarchyRow>,
): LocationHierarchyIssue[] {
  const issues: LocationHierarchyIssue[] = [];
  const examined = new Set<string>();
  for (const start of ids) {
    const visited = new Set([start]);
    let row = placed.get(start);
    while (row?.parentLocationId && !examined.has(row.id)) {
      examined.add(row.id);
      const link = { locationId: row.id, parentId: row.parentLocationId };
      const parent = placed.get(row.parentLocationId);
      if (!parent) issues.push({ kind: 'missing', ...link });
      if (parent && parent.projectId !== row.projectId) issues.push({ kind: 'project', ...link });
      if (parent && parent.manuscriptId !== row.manuscriptId) issues.push({ kind: 'scope', ...link });
      if (parent && visited.has(parent.id)) {
        issues.push({ kind: 'cycle', ...link });
        break;
      }
      visited.add(row.parentLocationId);
      row = parent;
    }
  }
  return issues;
}

const withoutRepeats = (issues: LocationHierarchyIssue[]): LocationHierarchyIssue[] => [
  ...new Map(
    issues.map((issue) => [JSON.stringify([issue.kind, issue.locationId, issue.parentId]), issue]),
  ).values(),
];

/** Throws "LOCATION_HIERARCHY_INVALID" with a message for the author if the proposed position is invalid. */
export function assertLocationHierarchy(
  proposal: LocationHierarchyProposal,
  rows: readonly LocationHierarchyRow[],
  allowUnchangedLegacyScope = false,
): void {
  const { issues, unchangedLegacyScope } = validateLocationHierarchy(proposal, rows);
  const [first] = issues;
  if (!first || (allowUnchangedLegacyScope && unchangedLegacyScope)) return;
  const isEdited = first.locationId === (proposal.locationId ?? NEW_LOCATION);
  throw new Error(`LOCATION_HIERARCHY_INVALID: ${describe(first, isEdited)}`);
}

function describe({ kind }: LocationHierarchyIssue, isEdited: boolean): string {
  if (kind === 'cycle') return 'A location cannot be moved inside itself or one of its descendants.';
  if (kind !== 'scope') return 'Parent location was not found in this project.';
  return isEdited
    ? 'Parent location must belong to the same book scope.'
    : 'Move child locations before changing this location to another book scope.';
}
