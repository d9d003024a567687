import { type KeyboardEvent, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { giveFocus } from './giveFocus';

/** A `ref` for what appears on request: it may lie outside the visible part of the page. */
export const reveal = (element: HTMLElement | null): void => element?.scrollIntoView?.({ block: 'nearest' });

/** Every open layer, with what had the focus when it opened. */
const openers = new WeakMap<Element, Element | null>();

/**
 * When the layer goes and nothing else took the focus, it returns to where it was before. A dialog opened from a menu
 * outlives the menu's item, so the way leads back to what opened the menu.
 */
export function useReturnFocus(layer: RefObject<HTMLElement | null>): void {
  const [before] = useState(() => document.activeElement);
  useEffect(() => {
    if (layer.current) openers.set(layer.current, before);
    return () => {
      if (document.activeElement && document.activeElement !== document.body) return;
      let target = before;
      while (target && !target.isConnected) {
        const gone: Element | null = target.closest('[data-layer]');
        target = (gone && openers.get(gone)) ?? null;
      }
      giveFocus(target);
    };
  }, [before, layer]);
}

/**
 * Holds the two buttons that lead to the previous and the next page. The first and the last page switch off the button
 * that led there: the other one has the focus then.
 */
export function useTurner<Holder extends HTMLElement>(page: number): RefObject<Holder | null> {
  const holder = useRef<Holder>(null);
  useLayoutEffect(() => {
    if (holder.current?.querySelector(':disabled') === document.activeElement)
      holder.current?.querySelector<HTMLElement>('button:enabled')?.focus();
  }, [page]);
  return holder;
}

/** For the button that opens a field: when the field goes and nothing else was chosen, the button has the focus. */
export function useOpener(isOpen: boolean): RefObject<HTMLButtonElement | null> {
  const opener = useRef<HTMLButtonElement>(null);
  const wasOpen = useRef(isOpen);
  useLayoutEffect(() => {
    if (wasOpen.current && !isOpen && document.activeElement === document.body)
      opener.current?.focus({ preventScroll: true });
    wasOpen.current = isOpen;
  }, [isOpen]);
  return opener;
}

/**
 * A control that is switched off while it has the focus, such as a field during a save, gets it back when it works
 * again, unless the author has gone on. Meanwhile its dialog has it: with nobody having it, Tab would go on behind the
 * dialog. Answers how to stop.
 */
export function followPausedFocus(): () => void {
  let paused: HTMLElement | null = null;
  const observer = new MutationObserver(() => {
    const { activeElement } = document;
    const focused = activeElement?.closest('select') ?? activeElement; // one of its choices may have it
    if (focused instanceof HTMLElement && focused.matches(':disabled')) {
      paused = focused;
      focused.closest<HTMLElement>('[aria-modal="true"]')?.focus({ preventScroll: true });
    } else if (paused && !paused.matches(':disabled')) {
      if (focused?.contains(paused)) paused.focus({ preventScroll: true });
      paused = null;
    }
  });
  // Who presses elsewhere may want to scroll there with the next key. A double click ends on the control itself.
  const onPress = ({ target }: Event) => {
    if (target instanceof Node && !paused?.contains(target)) paused = null;
  };
  observer.observe(document.body, { subtree: true, attributeFilter: ['disabled'] });
  document.addEventListener('pointerdown', onPress, true);
  return () => {
    observer.disconnect();
    document.removeEventListener('pointerdown', onPress, true);
  };
}

const FOCUSABLE =
  'a[href], button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), [contenteditable="true"], [tabindex]:not([tabindex="-1"])';

/** What the Tab key reaches inside an element, in order. */
const focusable = (inside: Element): HTMLElement[] =>
  [...inside.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => element.tabIndex >= 0 && element.getClientRects().length > 0,
  );

/** Tab goes round in the layer that it is pressed in. */
export function keepTabInside(event: KeyboardEvent<HTMLElement>): void {
  const layer = event.currentTarget;
  if (event.key !== 'Tab' || !layer.contains(event.target as Node)) return;
  const stops = focusable(layer);
  const [end, start] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
  if (event.target !== end && event.target !== layer) return;
  if (event.target === layer && !event.shiftKey) return;
  event.preventDefault();
  (start ?? layer).focus();
}

/** For the first field of a dialog: Enter does what its main button does. */
export const onEnter =
  (answer: () => unknown) =>
  ({ key, nativeEvent }: KeyboardEvent): void => {
    if (key === 'Enter' && !nativeEvent.isComposing) void answer();
  };

/** For a search field with its results, or a list of choices: the arrow keys go from one to the next. */
export function walkResults(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('input, button')];
  stops[stops.indexOf(event.target as HTMLElement) + step]?.focus();
}
