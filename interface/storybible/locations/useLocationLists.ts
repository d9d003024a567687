import { useDeferredValue, useMemo } from 'react';
import type { LocationRecord } from '../../../shared/records';
import { comparePinnedLocations } from '../pins';
import type { LocationsState } from './locationsScreen';
import {
  buildLocationTree,
  countImmediateChildren,
  filterLocationsForBook,
  flattenVisibleLocationTree,
  searchLocations,
} from './tree';

interface ExplorerRow {
  location: LocationRecord;
  depth: number;
}

export interface LocationLists {
  /** The locations of the book that is shown. */
  scopedLocations: readonly LocationRecord[];
  /** Those that others stand in. */
  scopedParentIds: readonly string[];
  /** The rows of the explorer. */
  displayedRows: readonly ExplorerRow[];
  /** The search text that they answer: the field may be a few letters ahead. */
  listedSearch: string;
  hasMore: boolean;
  selectedLocation: LocationRecord | undefined;
}

/** What the screen shows of all locations. */
export function useLocationLists(state: LocationsState): LocationLists {
  const { locations, bookFilter, typeFilter, pinnedIds, expandedIds, explorerMode, allLimit } = state;
  // A letter in the search field appears at once, the list a moment later.
  const search = useDeferredValue(state.search);

  const scopedLocations = useMemo(
    () => filterLocationsForBook(locations, bookFilter),
    [locations, bookFilter],
  );
  const scopedParentIds = useMemo(
    () => scopedLocations.map(({ id }) => id).filter((id) => countImmediateChildren(id, scopedLocations) > 0),
    [scopedLocations],
  );
  const sorted = useMemo(() => {
    const compare = (one: LocationRecord, next: LocationRecord) =>
      comparePinnedLocations(pinnedIds, one, next);
    return { list: [...scopedLocations].sort(compare), tree: buildLocationTree(scopedLocations, compare) };
  }, [scopedLocations, pinnedIds]);
  const found = useMemo(
    () =>
      searchLocations(sorted.list, search).filter(
        ({ locationType }) => typeFilter === 'all' || locationType === typeFilter,
      ),
    [sorted, search, typeFilter],
  );
  const isTree = explorerMode === 'hierarchy' && !search.trim();
  const displayedRows = useMemo(
    () =>
      isTree
        ? flattenVisibleLocationTree(sorted.tree, expandedIds)
        : found.slice(0, allLimit).map((location) => ({ location, depth: 0 })),
    [isTree, sorted, expandedIds, found, allLimit],
  );
  const selectedLocation = useMemo(
    () => scopedLocations.find(({ id }) => id === state.selectedId),
    [scopedLocations, state.selectedId],
  );
  return useMemo(
    () => ({
      scopedLocations,
      scopedParentIds,
      displayedRows,
      listedSearch: search,
      hasMore: found.length > allLimit,
      selectedLocation,
    }),
    [scopedLocations, scopedParentIds, displayedRows, search, found, allLimit, selectedLocation],
  );
}
