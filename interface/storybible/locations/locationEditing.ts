/** The edit pane's part of the screen: opening a draft, and changing its place in the tree. */
import type { LocationHierarchyProposal } from '../../../shared/storybible/locationHierarchy';
import type { LocationEditSession } from './locationEditSession';
import type { LocationsScreen } from './locationsScreen';
import { findDuplicateLocationName } from './tree';

/** Opens the draft of a location as it is stored now; with `chooseParent` at the choice of its parent. */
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

/** Goes to a location that a notice names, whichever book it belongs to. */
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

export const closeDetails = (screen: LocationsScreen): void =>
  screen.around().session.requestLeave(() => screen.set({ previousHierarchy: null }));

/** Where the draft would stand. */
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

/** The notice can take back the last of these changes. */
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

/** A name may be given twice in one book; the author is only told. */
export function testName(screen: LocationsScreen): void {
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
