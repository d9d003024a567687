import { useEffect, useEffectEvent } from 'react';

/**
 * The open layers (popups, menus, dialogs, focus mode ...), newest last. Escape closes only the newest: with a listener
 * in each layer, one key press would close several.
 */
const layers: { close: () => void }[] = [];

function onKeyDown(event: KeyboardEvent): void {
  // `defaultPrevented`: a field has handled the key. `isComposing`: an input method drops its suggestion.
  if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
  // The open list of a `<select>` closes by itself. Only while it is open can one of its options have the focus.
  if (event.target instanceof HTMLOptionElement) return;
  const newest = layers.at(-1);
  if (!newest) return;
  event.preventDefault();
  newest.close();
}

/** Makes Escape call `close`, unless a newer popup or dialog is open. Returns a function that ends this. */
function claimEscape(close: () => void): () => void {
  const layer = { close };
  if (layers.length === 0) window.addEventListener('keydown', onKeyDown);
  layers.push(layer);
  return () => {
    const at = layers.indexOf(layer);
    if (at < 0) return;
    layers.splice(at, 1);
    if (layers.length === 0) window.removeEventListener('keydown', onKeyDown);
  };
}

/** Calls `close` on Escape while the component is mounted and `active`, unless a newer popup or dialog is open. */
export function useEscape(close: () => void, active = true): void {
  const onEscape = useEffectEvent(close);
  useEffect(() => (active ? claimEscape(() => onEscape()) : undefined), [active]);
}
