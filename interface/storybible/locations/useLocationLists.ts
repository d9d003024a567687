import { useDeferredValue, useMemo } from 'react';
import type {
  CharacterRecord,
  LocationRecord,
  MediaAssetRecord,
  TimelineEventRecord,
} from '../../../shared/records';
import { useStoryList } from '../../session/storyLists';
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
  /** Of the whole project. */
  locations: readonly LocationRecord[];
  characters: readonly CharacterRecord[];
  timelineEvents: readonly TimelineEventRecord[];
  mediaAssets: readonly MediaAssetRecord[];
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

const NOTHING: never[] = [];

/** The places of a project with what belongs to them, and what the screen shows of them. */
export function useLocationLists(projectId: string, state: LocationsState) {
  const places = useStoryList('location', projectId);
  const people = useStoryList('character', projectId);
  const events = useStoryList('timeline_event', projectId);
  const media = useStoryList('media', projectId);
  const all = [places, people, events, media];
  const locations = places.value ?? NOTHING;
  const characters = people.value ?? NOTHING;
  const timelineEvents = events.value ?? NOTHING;
  const mediaAssets = media.value ?? NOTHING;
  const shown = useShownLocations(locations, state);
  const lists: LocationLists = useMemo(
    () => ({ locations, characters, timelineEvents, mediaAssets, ...shown }),
    [locations, characters, timelineEvents, mediaAssets, shown],
  );
  return {
    lists,
    isLoading: all.some(({ isLoading }) => isLoading),
    hasFailed: all.some(({ hasFailed }) => hasFailed),
    reload: () => {
      for (const { reload } of all) void reload();
    },
  };
}

function useShownLocations(locations: readonly LocationRecord[], state: LocationsState) {
  const { bookFilter, typeFilter, pinnedIds, expandedIds, explorerMode, allLimit } = state;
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
