/** Every open popup of the editor, with what it was opened from. */
const owners = new Map<Element, Element>();

/** The answer takes the popup out again. */
export function registerPopup(popup: Element, owner: Element): () => void {
  owners.set(popup, owner);
  return () => {
    owners.delete(popup);
  };
}

/**
 * Whether something belongs to an element: it lies inside, or inside a popup that was opened from inside. Popups stand
 * elsewhere in the page, so `contains` alone would take a press on a field's own menu for one outside the field.
 */
export function isEditorPopupTarget(owner: Element, target: EventTarget | null): boolean {
  if (!(target instanceof Node)) return false;
  if (owner.contains(target)) return true;
  for (const [popup, openedFrom] of owners) {
    if (popup.contains(target)) return isEditorPopupTarget(owner, openedFrom);
  }
  return false;
}
