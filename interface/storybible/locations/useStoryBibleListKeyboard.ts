import { type RefObject, useEffect, useEffectEvent } from 'react';

const TEXT_INPUTS = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';
const CONTROLS = 'button, a[href], summary, [role="button"], [tabindex]:not([tabindex="-1"])';

const targetIs = (event: KeyboardEvent, selector: string): boolean =>
  event.target instanceof Element && event.target.closest(selector) !== null;

interface ListKeys {
  /** The ids of the rows, from top to bottom. */
  itemIds: readonly string[];
  selectedId: string | null;
  onSelect(id: string): void;
  searchInputRef: RefObject<HTMLInputElement | null>;
}

function handleKey(event: KeyboardEvent, { itemIds, selectedId, onSelect, searchInputRef }: ListKeys): void {
  if (event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return;
  // Ignores keys pressed in text fields, and all keys while a dialog or menu is open.
  if (targetIs(event, TEXT_INPUTS) || document.querySelector('[data-layer]')) return;
  if (event.key === '/') {
    event.preventDefault();
    searchInputRef.current?.focus();
    return;
  }
  const at = selectedId === null ? -1 : itemIds.indexOf(selectedId);
  const next = {
    ArrowDown: itemIds.at((at + 1) % itemIds.length),
    ArrowUp: itemIds.at(Math.max(at, 0) - 1),
    // Enter selects the row again, unless a button or link has the focus: then it presses that.
    Enter: targetIs(event, CONTROLS) ? undefined : selectedId,
  }[event.key];
  if (!next) return;
  event.preventDefault();
  onSelect(next);
}

/** Keyboard navigation of a list, even without the focus in it: arrow keys select a row, "/" focuses the search. */
export function useStoryBibleListKeyboard(
  itemIds: readonly string[],
  selectedId: string | null,
  onSelect: (id: string) => void,
  searchInputRef: RefObject<HTMLInputElement | null>,
  enabled = true,
): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) =>
    handleKey(event, { itemIds, selectedId, onSelect, searchInputRef }),
  );
  const isActive = enabled && itemIds.length > 0;
  useEffect(() => {
    if (!isActive) return;
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, [isActive]);
}
