/** The actions of the edit pane: open a location for editing, and change its parent or book. */
import type { LocationHierarchyProposal } from '../../../shared/storybible/locationHierarchy';
import type { LocationEditSession } from './locationEditSession';
import type { LocationsScreen } from './locationsScreen';
import { findDuplicateLocationName } from './tree';

/** Reloads a location and opens it for editing; with `chooseParent`, its parent picker opens too. */
export async function beginEdit(
  screen: LocationsScreen,
  locationId: string,
  chooseParent = false,
): Promise<void> {
  const { session, projectId } = screen.around();
  if (session.draft) return;
  const opened = await screen.change(
    'openEdit',
    async () => {
      const locations = await window.lorewick.locations.list(projectId);
      const location = locations.find(({ id }) => id === locationId);
      return location && { location, locations };
    },
    () => screen.toast('storyBible.locations.editUnavailable', 'error'),
  );
  if (!opened) return;
  screen.list.replace(opened.locations);
  screen.set({
    duplicateWarning: null,
    previousHierarchy: null,
    parentPickerIntent: chooseParent ? locationId : null,
  });
  session.begin(opened.location);
}

/** Selects a location that a hierarchy notice names, whichever book it belongs to, and opens it for editing. */
export function reviewHierarchyLocation(
  screen: LocationsScreen,
  locationId: string,
  chooseParent: boolean,
): void {
  const { session, projectId } = screen.around();
  if (!screen.list.records.some((location) => location.id === locationId && location.projectId === projectId))
    return;
  session.requestLeave(() => {
    screen.showInTree(locationId);
    void beginEdit(screen, locationId, chooseParent);
  });
}

/** Closes the edit pane. If there are unsaved changes, the author is asked first. */
export const closeDetails = (screen: LocationsScreen): void =>
  screen.around().session.requestLeave(() => screen.set({ previousHierarchy: null }));

/** The draft's parent and book, for validation. */
export const hierarchyProposal = (
  { draft }: LocationEditSession,
  projectId: string,
): LocationHierarchyProposal => ({
  locationId: draft?.original.id ?? null,
  projectId,
  manuscriptId: draft?.form.manuscriptId || null,
  parentLocationId: draft?.form.parentLocationId || null,
  moveSubtree: draft?.moveSubtree ?? false,
});

export const applyHierarchy = (
  { scope }: LocationEditSession,
  { manuscriptId, parentLocationId, moveSubtree }: LocationHierarchyProposal,
): void => scope(manuscriptId, parentLocationId, moveSubtree === true);

/** Remembers the parent and book before the change, so that "Cancel" in the hierarchy notice can restore them. */
function changeHierarchy(screen: LocationsScreen, change: Partial<LocationHierarchyProposal>): void {
  const { session, projectId } = screen.around();
  if (!session.draft) return;
  const previousHierarchy = hierarchyProposal(session, projectId);
  screen.set({ previousHierarchy });
  applyHierarchy(session, { ...previousHierarchy, ...change });
}

export const requestParentChange = (screen: LocationsScreen, parentLocationId: string): void =>
  changeHierarchy(screen, { parentLocationId: parentLocationId || null });

export const requestScopeChange = (screen: LocationsScreen, manuscriptId: string | null): void =>
  changeHierarchy(screen, { manuscriptId, moveSubtree: false });

/** Shows a warning if another location of the book has the same name. The author may save it all the same. */
export function warnAboutDuplicateName(screen: LocationsScreen): void {
  const { session, t } = screen.around();
  if (!session.draft) return;
  const { form, original } = session.draft;
  const inBook = screen.list.records.filter(
    ({ manuscriptId }) => manuscriptId === (form.manuscriptId || null),
  );
  const match = findDuplicateLocationName(inBook, form.name, original.id);
  screen.set({
    duplicateWarning: match ? t('storyBible.locations.duplicateName', { name: match.name }) : null,
  });
}
