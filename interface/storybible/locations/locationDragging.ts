/** Drag and drop in the location tree: what may be dropped where, and when the author is asked first. */
import type { LocationsScreen } from './locationsScreen';
import { planLocationDrop } from './tree';

export const LOCATION_DRAG_TYPE = 'application/x-lorewick-location-id';

/** Only the tree can be rearranged, and only while nothing else is being changed. */
export function canDrag(screen: LocationsScreen): boolean {
  const { search, explorerMode } = screen.state;
  return !screen.isBusy() && !screen.around().session.draft && search === '' && explorerMode === 'hierarchy';
}

/** `targetId` null stands for the top level. */
export function canDropOn(screen: LocationsScreen, targetId: string | null): boolean {
  const { draggingLocationId, pendingDrop } = screen.state;
  if (!draggingLocationId || pendingDrop || !canDrag(screen)) return false;
  const { kind } = planLocationDrop(draggingLocationId, targetId, screen.list.records);
  return kind === 'move' || kind === 'confirm_subtree';
}

export const endDrag = (screen: LocationsScreen): void =>
  screen.set({ draggingLocationId: null, dropLocationId: null });

/** Drops the dragged location on `targetId`. Before it moves to another book, the author is asked. */
export function moveDraggedLocation(screen: LocationsScreen, targetId: string | null): void {
  const { draggingLocationId: sourceId } = screen.state;
  const locations = screen.list.records;
  endDrag(screen);
  if (!sourceId || screen.isBusy()) return;
  const plan = planLocationDrop(sourceId, targetId, locations);
  if (plan.kind === 'invalid' || plan.kind === 'unchanged') return;
  const { manuscriptId, descendantCount } = plan;
  const source = locations.find(({ id }) => id === sourceId);
  if (targetId && source?.manuscriptId !== manuscriptId)
    screen.set({ pendingDrop: { sourceId, targetId, manuscriptId, descendantCount } });
  else void screen.performLocationMove(sourceId, targetId, manuscriptId);
}

export function confirmDrop(screen: LocationsScreen): void {
  const { pendingDrop } = screen.state;
  screen.set({ pendingDrop: null });
  if (pendingDrop)
    void screen.performLocationMove(pendingDrop.sourceId, pendingDrop.targetId, pendingDrop.manuscriptId);
}
