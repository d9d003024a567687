/*
 * Loads four record lists of a project and derives from the locations what the page shows. The
 * locations pass through a chain of memoized steps: book filter, sorting with pins first, then
 * search and type filter, and last the visible rows. Each step depends only on the results and
 * settings it reads, so expanding a node, for example, doesn't sort or search again. The derived
 * values are merged with the raw lists into one `LocationLists` object.
 */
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

/**
 * `depth` is 0 for every row of the flat list; only the tree has deeper rows.
 */
interface ExplorerRow {
  location: LocationRecord;
  depth: number;
}

export interface LocationLists {
  /** All locations of the project. */
  locations: readonly LocationRecord[];
  characters: readonly CharacterRecord[];
  timelineEvents: readonly TimelineEventRecord[];
  mediaAssets: readonly MediaAssetRecord[];
  /** The locations that match the book filter. */
  scopedLocations: readonly LocationRecord[];
  /** The ids of the locations that match the book filter and have sub-locations. */
  scopedParentIds: readonly string[];
  /** The rows of the explorer. */
  displayedRows: readonly ExplorerRow[];
  /** The search text of `displayedRows`. They are deferred, so the search field may be some letters ahead. */
  listedSearch: string;
  /**
   * Whether more locations match than `allLimit` lets the flat list show. With a limit of 50, 50
   * matches give false and 51 give true.
   */
  hasMore: boolean;
  /**
   * Undefined when nothing is selected, and also when the book filter excludes the selected
   * location.
   */
  selectedLocation: LocationRecord | undefined;
}

/**
 * One shared array for lists without a value. A new `[]` at each render would count as a changed
 * dependency and make every memo below compute again.
 */
const NOTHING: never[] = [];

/** Loads everything that the locations page shows, and filters and sorts the locations. */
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
  // One list that is loading or has failed is enough to set the flag for the whole page.
  return {
    lists,
    isLoading: all.some(({ isLoading }) => isLoading),
    hasFailed: all.some(({ hasFailed }) => hasFailed),
    // Starts all four reloads at once, including those of lists that loaded well, and doesn't wait
    // for them.
    reload: () => {
      for (const { reload } of all) void reload();
    },
  };
}

function useShownLocations(locations: readonly LocationRecord[], state: LocationsState) {
  const { bookFilter, typeFilter, pinnedIds, expandedIds, explorerMode, allLimit } = state;
  // Deferred, so that typing into the search field stays fast while the list re-renders.
  const search = useDeferredValue(state.search);

  const scopedLocations = useMemo(
    () => filterLocationsForBook(locations, bookFilter),
    [locations, bookFilter],
  );
  // Children are counted within the filtered list, so a location whose sub-locations all belong to
  // other books isn't included.
  const scopedParentIds = useMemo(
    () => scopedLocations.map(({ id }) => id).filter((id) => countImmediateChildren(id, scopedLocations) > 0),
    [scopedLocations],
  );
  // Sorts a copy, because without a book filter `scopedLocations` is the loaded list itself. The
  // tree gets the same comparison, so pinned locations come first among their siblings, not at the
  // top of the whole tree.
  const sorted = useMemo(() => {
    const compare = (one: LocationRecord, next: LocationRecord) =>
      comparePinnedLocations(pinnedIds, one, next);
    return { list: [...scopedLocations].sort(compare), tree: buildLocationTree(scopedLocations, compare) };
  }, [scopedLocations, pinnedIds]);
  // Filtering keeps the order of `sorted.list`, so matches needn't be sorted again.
  const found = useMemo(
    () =>
      searchLocations(sorted.list, search).filter(
        ({ locationType }) => typeFilter === 'all' || locationType === typeFilter,
      ),
    [sorted, search, typeFilter],
  );
  // Any search switches to the flat list, where matches show even below collapsed locations. A
  // search of blanks alone keeps the tree. The type filter applies only to the flat list.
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
  // The result must keep its identity while nothing changes, since the memo of `lists` depends on
  // it.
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
