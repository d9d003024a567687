import { useEffect, useEffectEvent } from 'react';

/**
 * The open layers (popups, menus, dialogs, find bar, focus mode ...), newest last. Escape goes to the newest only:
 * separate listeners would close two layers with one key.
 */
const layers: { close: () => void }[] = [];

function onKeyDown(event: KeyboardEvent): void {
  // A field that used the key itself prevents its default; an input method uses Escape to drop its suggestion.
  if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
  // The open list of a choice closes by itself; only while it is open can one of its options have the focus.
  if (event.target instanceof HTMLOptionElement) return;
  const newest = layers.at(-1);
  if (!newest) return;
  event.preventDefault();
  newest.close();
}

/** Puts a layer on top; the answer takes it away again. */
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

/** Claims Escape for as long as the component is shown and `active`. */
export function useEscape(close: () => void, active = true): void {
  const onEscape = useEffectEvent(close);
  useEffect(() => (active ? claimEscape(() => onEscape()) : undefined), [active]);
}
