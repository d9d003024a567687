import type {
  LocationDeleteInput,
  LocationRecord,
  LocationSaveInput,
  LocationType,
} from '../../../shared/records';
import {
  type LocationHierarchyProposal,
  validateLocationHierarchy,
} from '../../../shared/storybible/locationHierarchy';
import type { Translator } from '../../i18n';
import { createStore } from '../../session/observable';
import { changeLinks, type StoryList, storyList } from '../../session/storyLists';
import type { ToastContextValue } from '../../ui/toasts';
import { readPinnedEntities, togglePinnedLocation } from '../pins';
import type { LocationsTabProperties } from './LocationsTab';
import type { LocationEditSession, LocationSaveResult } from './locationEditSession';
import { locationErrorText } from './locationErrors';
import {
  type BookFilter,
  filterLocationsForBook,
  getLocationAncestorIds,
  resolveLocationInitialScope,
} from './tree';

/** The flat list shows this many rows, and "Load more" adds as many. The parent picker offers at most as many. */
export const PAGE_SIZE = 250;

type ExplorerMode = 'hierarchy' | 'all';
export type OverviewTab = 'children' | 'details' | 'people' | 'events' | 'links';

interface PendingDrop {
  sourceId: string;
  targetId: string;
  manuscriptId: string | null;
  descendantCount: number;
}

export interface LocationsState {
  selectedId: string | null;
  /** The row to scroll to. A new object each time, so that the same row can be scrolled to again. */
  revealed: { id: string } | null;
  search: string;
  explorerMode: ExplorerMode;
  bookFilter: BookFilter;
  typeFilter: 'all' | LocationType;
  expandedIds: ReadonlySet<string>;
  allLimit: number;
  hierarchyCollapsed: boolean;
  pinnedIds: string[];
  overviewTab: OverviewTab;
  childView: 'grid' | 'list';

  addDialog: { open: boolean; parentId: string | null };
  deleteLocationId: string | null;
  /** The request in progress. Until it ends, no other can begin, and the author can't leave the page. */
  running: 'create' | 'delete' | 'move' | 'openEdit' | null;

  draggingLocationId: string | null;
  /** The drop target under the pointer: a location, or the top-level zone above or below the rows. */
  dropLocationId: string | 'root-start' | 'root-end' | null;
  pendingDrop: PendingDrop | null;

  duplicateWarning: string | null;
  /** The parent and book before one of the two fields last changed: "Cancel" in the hierarchy notice restores them. */
  previousHierarchy: LocationHierarchyProposal | null;
  /** The location whose parent picker opens together with its edit pane. */
  parentPickerIntent: string | null;
}

const START: LocationsState = {
  selectedId: null,
  revealed: null,
  search: '',
  explorerMode: 'hierarchy',
  bookFilter: 'all',
  typeFilter: 'all',
  expandedIds: new Set(),
  allLimit: PAGE_SIZE,
  hierarchyCollapsed: false,
  pinnedIds: [],
  overviewTab: 'children',
  childView: 'grid',
  addDialog: { open: false, parentId: null },
  deleteLocationId: null,
  running: null,
  draggingLocationId: null,
  dropLocationId: null,
  pendingDrop: null,
  duplicateWarning: null,
  previousHierarchy: null,
  parentPickerIntent: null,
};

/** The current state of the page, read anew for each action. */
export interface Surroundings
  extends Pick<LocationsTabProperties, 'projectId' | 'workspacePath' | 'activeBookId' | 'entryContext'> {
  session: LocationEditSession;
  t: Translator;
  showToast: ToastContextValue['showToast'];
}

export function toggleSetValue<Value>(set: ReadonlySet<Value>, value: Value): Set<Value> {
  const changed = new Set(set);
  if (!changed.delete(value)) changed.add(value);
  return changed;
}

/** The state of the locations page, and the actions of its buttons and fields. */
export class LocationsScreen {
  readonly store = createStore<LocationsState>(START);

  constructor(readonly around: () => Surroundings) {}

  /** All locations of the project. */
  get list(): StoryList<LocationRecord> {
    return storyList('location', this.around().projectId);
  }
  get state(): LocationsState {
    return this.store.getState();
  }
  set(change: Partial<LocationsState>): void {
    this.store.setState(change);
  }

  toast(key: string, tone: 'success' | 'error'): void {
    const { t, showToast } = this.around();
    showToast(t(key), tone);
  }

  /** Returns a function that says whether the project is still the same, so that a late answer can be ignored. */
  private watchProject(): () => boolean {
    const { workspacePath, projectId } = this.around();
    return () => this.around().workspacePath === workspacePath && this.around().projectId === projectId;
  }

  enter = (): void => {
    const { projectId, entryContext, activeBookId } = this.around();
    this.set({
      bookFilter: resolveLocationInitialScope(entryContext, activeBookId),
      selectedId: null,
      pinnedIds: readPinnedEntities(projectId).locations,
    });
  };

  isBusy = (): boolean => this.state.running !== null;

  /** Runs one request at a time. Returns null if it failed, another is running, or the project has changed since. */
  async change<Answer>(
    running: LocationsState['running'],
    request: () => Promise<Answer>,
    onFailure: (message: string) => void,
  ): Promise<Answer | null> {
    if (this.isBusy() || this.around().session.saving) return null;
    const isHere = this.watchProject();
    this.set({ running });
    try {
      const answer = await request();
      if (!isHere()) return null;
      if (!answer) throw new Error();
      return answer;
    } catch (failure) {
      if (isHere()) onFailure(failure instanceof Error ? failure.message : '');
      return null;
    } finally {
      this.set({ running: null });
    }
  }

  /** Keeps a saved location in view: on the page of all books, a book filter switches to the location's book. */
  private followBook(manuscriptId: string | null): void {
    const isFiltered = this.state.bookFilter !== 'all';
    if (this.around().entryContext === 'global' && isFiltered) this.set({ bookFilter: manuscriptId });
  }

  expand(ids: Iterable<string>): void {
    this.set({ expandedIds: new Set([...this.state.expandedIds, ...ids]) });
  }

  selectLocation = (id: string): void =>
    this.around().session.requestLeave(() => this.set({ selectedId: id, revealed: { id } }));

  revealLocation = (id: string): void => this.around().session.requestLeave(() => this.showInTree(id));

  /** Selects a location in the tree, and resets the filters that could hide it. */
  showInTree(id: string): void {
    const { bookFilter } = this.state;
    const isListed = filterLocationsForBook(this.list.records, bookFilter).some(
      (location) => location.id === id,
    );
    this.expand(getLocationAncestorIds(id, this.list.records));
    this.set({
      explorerMode: 'hierarchy',
      search: '',
      typeFilter: 'all',
      bookFilter: isListed ? bookFilter : 'all',
      selectedId: id,
      revealed: { id },
    });
  }

  filterByBook = (bookFilter: BookFilter): void =>
    this.around().session.requestLeave(() => this.set({ bookFilter, selectedId: null }));

  showTab = (overviewTab: OverviewTab): void =>
    this.around().session.requestLeave(() => this.set({ overviewTab }));

  togglePin = (id: string): void => {
    try {
      this.set({ pinnedIds: togglePinnedLocation(this.around().projectId, id).locations });
    } catch {
      this.toast('common.couldNotSave', 'error');
    }
  };

  openCreate = (parentId: string | null = null): void =>
    this.around().session.requestLeave(() => this.set({ addDialog: { open: true, parentId } }));
  closeCreate = (): void => this.set({ addDialog: { open: false, parentId: null } });
  setCreating = (isCreating: boolean): void => this.set({ running: isCreating ? 'create' : null });

  handleCreated = ({ location, locations }: LocationSaveResult): void => {
    if (location.projectId !== this.around().projectId) return;
    this.list.replace(locations);
    this.closeCreate();
    this.showInTree(location.id);
    this.toast('storyBible.locations.locationCreated', 'success');
  };

  openDelete = (id: string): void =>
    this.around().session.requestLeave(() => this.set({ deleteLocationId: id }));
  closeDelete = (): void => this.set({ deleteLocationId: null });

  handleDelete = async (childStrategy: LocationDeleteInput['childStrategy']): Promise<void> => {
    const locationId = this.state.deleteLocationId;
    if (!locationId) return;
    const locations = await this.change(
      'delete',
      () =>
        changeLinks(this.around().projectId, window.lorewick.locations.delete({ locationId, childStrategy })),
      (message) => {
        const { t, showToast } = this.around();
        const isReferenced = message.includes('LOCATION_REFERENCED');
        showToast(
          isReferenced ? locationErrorText(t, message) : t('storyBible.locations.couldNotDelete'),
          'error',
        );
      },
    );
    if (!locations) return;
    this.list.replace(locations);
    this.closeDelete();
    if (this.state.selectedId === locationId) this.set({ selectedId: null });
    this.toast('storyBible.locations.deleted', 'success');
  };

  handleSaved = ({ location, locations }: LocationSaveResult): void => {
    this.list.replace(locations);
    this.followBook(location.manuscriptId);
    this.toast('common.saved', 'success');
  };

  /** For the edit session: throws before a save that would make the hierarchy invalid. */
  validate = ({ id, projectId, manuscriptId, parentLocationId, moveSubtree }: LocationSaveInput): void => {
    const proposal = {
      locationId: id ?? null,
      projectId,
      manuscriptId: manuscriptId ?? null,
      parentLocationId: parentLocationId ?? null,
      moveSubtree,
    };
    const { valid, unchangedLegacyScope } = validateLocationHierarchy(proposal, this.list.records);
    if (!valid && !unchangedLegacyScope) throw new Error('LOCATION_HIERARCHY_INVALID');
  };

  /** Moves a location and all its sub-locations below another one, or to the top level. */
  async performLocationMove(
    sourceId: string,
    targetId: string | null,
    manuscriptId: string | null,
  ): Promise<void> {
    if (this.isBusy() || this.around().session.draft) return;
    const { projectId, t, showToast } = this.around();
    const move = { projectId, locationId: sourceId, manuscriptId, parentLocationId: targetId };
    if (!validateLocationHierarchy({ ...move, moveSubtree: true }, this.list.records).valid) {
      this.toast('storyBible.locations.hierarchyGuard.invalid', 'error');
      return;
    }
    const result = await this.change(
      'move',
      () => window.lorewick.locations.move(move),
      (message) =>
        showToast(locationErrorText(t, message) || t('storyBible.locations.couldNotSave'), 'error'),
    );
    if (!result) return;
    this.list.replace(result.locations);
    if (targetId) this.expand([targetId]);
    this.followBook(manuscriptId);
  }
}
