/**
 * To where the focus was before, or to a whole page. A page takes it only for now: a press on an empty place in it takes
 * the focus from nobody.
 */
export function giveFocus(place: Element | null): void {
  if (!(place instanceof HTMLElement) || !place.isConnected) return;
  // The browser begins at the start of a text again; its editor knows where the caret was.
  const { editor } = place as { editor?: { view: { focus(): void } } };
  if (editor) {
    editor.view.focus();
    return;
  }
  place.focus({ preventScroll: true });
  if (document.activeElement === place || place.matches('body, :disabled')) return;
  place.tabIndex = -1;
  place.addEventListener('blur', () => place.removeAttribute('tabindex'), { once: true });
  place.focus({ preventScroll: true });
}
