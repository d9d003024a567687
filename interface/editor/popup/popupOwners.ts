/** The editor's open popups, each with the element that opened it. */
const owners = new Map<Element, Element>();

/** Returns a function that unregisters the popup. */
export function registerPopup(popup: Element, owner: Element): () => void {
  owners.set(popup, owner);
  return () => {
    owners.delete(popup);
  };
}

/**
 * Whether `target` is inside an element, or inside a popup that was opened from there. Popups are rendered elsewhere in
 * the page, so `contains` alone would take a click on a field's own menu for one outside the field.
 */
export function isEditorPopupTarget(owner: Element, target: EventTarget | null): boolean {
  if (!(target instanceof Node)) return false;
  if (owner.contains(target)) return true;
  for (const [popup, openedFrom] of owners) {
    if (popup.contains(target)) return isEditorPopupTarget(owner, openedFrom);
  }
  return false;
}
