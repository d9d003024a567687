/**
 * Focuses an element, even one that isn't focusable, such as a whole page. That has a `tabindex` only until it loses
 * the focus: otherwise every click on an empty part of the page would move the focus there.
 */
export function giveFocus(target: Element | null): void {
  if (!(target instanceof HTMLElement) || !target.isConnected) return;
  // In a text editor, `target.focus()` would move the caret to the start; the editor's own method keeps its place.
  const { editor } = target as { editor?: { view: { focus(): void } } };
  if (editor) {
    editor.view.focus();
    return;
  }
  target.focus({ preventScroll: true });
  if (document.activeElement === target || target.matches('body, :disabled')) return;
  target.tabIndex = -1;
  target.addEventListener('blur', () => target.removeAttribute('tabindex'), { once: true });
  target.focus({ preventScroll: true });
}
