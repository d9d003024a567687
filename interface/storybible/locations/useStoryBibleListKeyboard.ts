import { type RefObject, useEffect, useEffectEvent } from 'react';

const IS_WRITTEN = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';
const IS_CONTROL = 'button, a[href], summary, [role="button"], [tabindex]:not([tabindex="-1"])';

const targetIs = (event: KeyboardEvent, selector: string): boolean =>
  event.target instanceof Element && event.target.closest(selector) !== null;

interface ListKeys {
  /** The rows as shown. */
  itemIds: readonly string[];
  selectedId: string | null;
  onSelect(id: string): void;
  searchInputRef: RefObject<HTMLInputElement | null>;
}

function answerKey(event: KeyboardEvent, { itemIds, selectedId, onSelect, searchInputRef }: ListKeys): void {
  // What lies above the page has its own use for these keys.
  if (event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return;
  if (targetIs(event, IS_WRITTEN) || document.querySelector('[data-layer]')) return;
  if (event.key === '/') {
    event.preventDefault();
    searchInputRef.current?.focus();
    return;
  }
  const at = selectedId === null ? -1 : itemIds.indexOf(selectedId);
  const next = {
    ArrowDown: itemIds.at((at + 1) % itemIds.length),
    ArrowUp: itemIds.at(Math.max(at, 0) - 1),
    // A focused button takes Enter for itself.
    Enter: targetIs(event, IS_CONTROL) ? undefined : selectedId,
  }[event.key];
  if (!next) return;
  event.preventDefault();
  onSelect(next);
}

/** Arrows walk a list wherever the focus is, and "/" leads to its search field. */
export function useStoryBibleListKeyboard(
  itemIds: readonly string[],
  selectedId: string | null,
  onSelect: (id: string) => void,
  searchInputRef: RefObject<HTMLInputElement | null>,
  enabled = true,
): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) =>
    answerKey(event, { itemIds, selectedId, onSelect, searchInputRef }),
  );
  const isActive = enabled && itemIds.length > 0;
  useEffect(() => {
    if (!isActive) return;
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, [isActive]);
}
