/** The tree of locations: ancestors, sub-locations, search and drops. Cycles and missing parents are tolerated. */

import { pushAll } from '../../../shared/lists';
import type { LocationRecord } from '../../../shared/records';
import { getLocationDescendantIds } from '../../../shared/storybible/locationHierarchy';
import { foldText } from '../../../shared/text/fold';
import type { EntryContext } from '../../session/pageProperties';
import { byName } from '../fields/sorting';
import { aliasesText, customTypeLabel } from './locationForm';

export { byName, getLocationDescendantIds };

/** "all", the id of a book, or null for the locations that belong to no book. */
export type BookFilter = string | null;

type Locations = readonly LocationRecord[];
type Compare = (one: LocationRecord, next: LocationRecord) => number;

export const resolveLocationInitialScope = (entry: EntryContext, activeBookId: string | null): BookFilter =>
  entry === 'book' ? activeBookId : 'all';

/** The book preselected for a new location. */
export const resolveLocationCreateScope = (
  scope: BookFilter,
  selectedManuscriptId: string | null,
): string | null => (scope === 'all' ? selectedManuscriptId : scope);

export const filterLocationsForBook = (locations: Locations, scope: BookFilter): Locations =>
  scope === 'all' ? locations : locations.filter(({ manuscriptId }) => manuscriptId === scope);

/** Caches a function's result for each list or record: a search asks for it at every letter typed. */
export function memoize<Given extends object, Result>(compute: (given: Given) => Result) {
  const results = new WeakMap<Given, Result>();
  return (given: Given): Result => {
    const known = results.get(given);
    if (known !== undefined) return known;
    const result = compute(given);
    results.set(given, result);
    return result;
  };
}

export const locationIndex = memoize(
  (locations: Locations): ReadonlyMap<string, LocationRecord> =>
    new Map(locations.map((location) => [location.id, location])),
);

/** The locations directly below each parent, in list order. */
const childrenIn = memoize((locations: Locations): ReadonlyMap<string, LocationRecord[]> => {
  const children = new Map<string, LocationRecord[]>();
  for (const location of locations) {
    const { id, parentLocationId } = location;
    if (!parentLocationId || parentLocationId === id) continue;
    const siblings = children.get(parentLocationId);
    if (siblings) siblings.push(location);
    else children.set(parentLocationId, [location]);
  }
  return children;
});

interface LocationTreeNode {
  location: LocationRecord;
  /** The nesting depth: 0 for a top-level location. */
  depth: number;
  children: LocationTreeNode[];
}

/** A location whose parent isn't in the list is a root. */
export function buildLocationTree(locations: Locations, compare: Compare = byName): LocationTreeNode[] {
  const known = locationIndex(locations);
  const children = childrenIn(locations);
  const shown = new Set<string>();

  const grow = (location: LocationRecord): LocationTreeNode => {
    const root: LocationTreeNode = { location, depth: 0, children: [] };
    shown.add(location.id);
    const waiting = [root];
    for (let node = waiting.pop(); node; node = waiting.pop()) {
      const { depth } = node;
      const below = (children.get(node.location.id) ?? []).filter(({ id }) => !shown.has(id));
      for (const { id } of below) shown.add(id);
      node.children = below
        .sort(compare)
        .map((child) => ({ location: child, depth: depth + 1, children: [] }));
      pushAll(waiting, node.children);
    }
    return root;
  };

  const isRoot = ({ id, parentLocationId }: LocationRecord) =>
    !parentLocationId || parentLocationId === id || !known.has(parentLocationId);
  const tree = locations.filter(isRoot).sort(compare).map(grow);
  if (shown.size === known.size) return tree;
  // Locations in or below a cycle have no root above them, so the first one that is still missing becomes a root.
  for (const location of [...locations].sort(compare)) if (!shown.has(location.id)) tree.push(grow(location));
  return tree;
}

/** The nodes that aren't hidden in a collapsed one, from top to bottom. */
export function flattenVisibleLocationTree(
  nodes: readonly LocationTreeNode[],
  expandedIds: ReadonlySet<string>,
): LocationTreeNode[] {
  const visible: LocationTreeNode[] = [];
  const waiting = [...nodes].reverse();
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    visible.push(node);
    if (expandedIds.has(node.location.id)) pushAll(waiting, node.children.toReversed());
  }
  return visible;
}

/** The ancestors, from the top-level one down to the parent. */
function getLocationAncestors(locationId: string, locations: Locations): LocationRecord[] {
  const known = locationIndex(locations);
  const met = new Set([locationId]);
  const ancestors: LocationRecord[] = [];
  let parentId = known.get(locationId)?.parentLocationId;
  while (parentId && !met.has(parentId)) {
    const parent = known.get(parentId);
    if (!parent) break;
    met.add(parentId);
    ancestors.push(parent);
    parentId = parent.parentLocationId;
  }
  return ancestors.reverse();
}

/** The ancestors' ids, from the parent up to the top-level one. */
export const getLocationAncestorIds = (locationId: string, locations: Locations): string[] =>
  getLocationAncestors(locationId, locations)
    .map(({ id }) => id)
    .reverse();

export const countLocationDescendants = (locationId: string, locations: Locations): number =>
  descendantCounts(locations).get(locationId) ?? 0;

const descendantCounts = memoize((locations: Locations) => {
  const counts = new Map<string, number>();
  for (const { id } of locations)
    for (const ancestor of getLocationAncestorIds(id, locations))
      counts.set(ancestor, (counts.get(ancestor) ?? 0) + 1);
  return counts;
});

export const countImmediateChildren = (locationId: string, locations: Locations): number =>
  childrenIn(locations).get(locationId)?.length ?? 0;

export const getImmediateLocationChildren = (locationId: string, locations: Locations): LocationRecord[] =>
  [...(childrenIn(locations).get(locationId) ?? [])].sort(byName);

export const getLocationBreadcrumbParts = (
  location: LocationRecord,
  locations: Locations,
): LocationRecord[] => [...getLocationAncestors(location.id, locations), location];

export const getLocationBreadcrumb = (location: LocationRecord, locations: Locations): string =>
  getLocationBreadcrumbParts(location, locations)
    .map(({ name }) => name)
    .join(' › ');

const getLocationAliases = (location: LocationRecord): string[] =>
  aliasesText(location)
    .split(',')
    .map((alias) => alias.trim())
    .filter(Boolean);

const getLocationTypeSearchText = (location: LocationRecord): string =>
  location.locationType === 'custom'
    ? `custom ${customTypeLabel(location)}`
    : location.locationType.replaceAll('_', ' ');

const searchTexts = memoize((location: LocationRecord): string[] =>
  [location.name, ...getLocationAliases(location), getLocationTypeSearchText(location), location.tags].map(
    foldText,
  ),
);

export function searchLocations(locations: Locations, query: string): Locations {
  const wanted = foldText(query.trim());
  if (!wanted) return locations;
  return locations.filter((location) => searchTexts(location).some((text) => text.includes(wanted)));
}

const comparable = (name: string) => name.trim().toLowerCase();

/** Returns another location with the same name, apart from case. */
export function findDuplicateLocationName(
  locations: Locations,
  name: string,
  excludeId?: string,
): LocationRecord | undefined {
  const wanted = comparable(name);
  if (!wanted) return undefined;
  return locations.find((location) => location.id !== excludeId && comparable(location.name) === wanted);
}

type LocationDropPlan =
  | { kind: 'invalid' }
  | { kind: 'unchanged' }
  | {
      kind: 'move' | 'confirm_subtree';
      /** The book of the location and all its sub-locations after the drop. */
      manuscriptId: string | null;
      descendantCount: number;
    };

/** What dropping one location on another would do. `targetId` null stands for the top level. */
export function planLocationDrop(
  sourceId: string,
  targetId: string | null,
  locations: Locations,
): LocationDropPlan {
  const source = locationIndex(locations).get(sourceId);
  const target = targetId === null ? null : locationIndex(locations).get(targetId);
  if (!source || target === undefined || (target && target.projectId !== source.projectId))
    return { kind: 'invalid' };
  const descendants = getLocationDescendantIds(sourceId, locations);
  if (target && (target.id === sourceId || descendants.includes(target.id))) return { kind: 'invalid' };

  const { manuscriptId } = target ?? source;
  const changesBook = manuscriptId !== source.manuscriptId;
  if ((source.parentLocationId || null) === targetId && !changesBook) return { kind: 'unchanged' };
  return {
    kind: changesBook && descendants.length > 0 ? 'confirm_subtree' : 'move',
    manuscriptId,
    descendantCount: descendants.length,
  };
}
