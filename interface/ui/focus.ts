import {
  type FocusEvent,
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { giveFocus } from './giveFocus';

/** A `ref` callback that scrolls a new element into view, e.g. the result of a button above it. */
export const reveal = (element: HTMLElement | null): void => element?.scrollIntoView?.({ block: 'nearest' });

/** For every open popup or dialog, the element that had the focus before it opened. */
const openers = new WeakMap<Element, Element | null>();

/**
 * Restores the focus when a popup or dialog closes, unless another element has taken it. If the previous element is
 * gone, such as the menu item that opened a dialog, the focus returns to the button that opened the menu.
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
 * Returns a `ref` for the element that contains the buttons "Previous" and "Next". On the first and the last page one
 * of them is disabled and would lose the focus: the other one gets it.
 */
export function usePagerFocus<Holder extends HTMLElement>(page: number): RefObject<Holder | null> {
  const holder = useRef<Holder>(null);
  useLayoutEffect(() => {
    if (holder.current?.querySelector(':disabled') === document.activeElement)
      holder.current?.querySelector<HTMLElement>('button:enabled')?.focus();
  }, [page]);
  return holder;
}

/** Returns a `ref` for the button that opens a field. It gets the focus when the field closes, if no element has it. */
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
 * A control that is disabled while it has the focus, such as a field during a save, gets it back once it is enabled,
 * unless the author has moved the focus. Meanwhile the dialog around it has the focus: otherwise Tab would go on behind
 * the dialog. Returns a function that stops this.
 */
export function restoreFocusWhenEnabled(): () => void {
  let paused: HTMLElement | null = null;
  const observer = new MutationObserver(() => {
    const { activeElement } = document;
    const focused = activeElement?.closest('select') ?? activeElement; // an open `<select>` has an option focused
    if (focused instanceof HTMLElement && focused.matches(':disabled')) {
      paused = focused;
      focused.closest<HTMLElement>('[aria-modal="true"]')?.focus({ preventScroll: true });
    } else if (paused && !paused.matches(':disabled')) {
      if (focused?.contains(paused)) paused.focus({ preventScroll: true });
      paused = null;
    }
  });
  // After a click elsewhere, the control doesn't get the focus back: the author may want to scroll there by keyboard.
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

/** The elements that the Tab key reaches inside an element, in order. */
const focusable = (inside: Element): HTMLElement[] =>
  [...inside.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => element.tabIndex >= 0 && element.getClientRects().length > 0,
  );

/** A focus trap: the `onKeyDown` handler of a dialog or popup that Tab must not leave. */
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

/** An `onKeyDown` handler for the first field of a dialog: Enter submits it. */
export const onEnter =
  (submit: () => unknown) =>
  ({ key, nativeEvent }: KeyboardEvent): void => {
    if (key === 'Enter' && !nativeEvent.isComposing) void submit();
  };

/**
 * An `onBlur` handler for a field that tidies its text when the author leaves it. A field loses the focus also when he
 * goes to another window: that doesn't count, because he comes back to write on.
 */
export const onLeave =
  (leave: () => unknown) =>
  ({ target }: FocusEvent): void => {
    if (document.activeElement !== target) void leave();
  };

/**
 * An `onFocus` handler that puts the caret at the end of a text that was just opened. A field gets the focus again when
 * the author comes back from another window: then the caret stays where he was writing.
 */
export const goToEnd = ({ target }: FocusEvent<HTMLTextAreaElement>): void => {
  if (target.selectionEnd === 0) target.setSelectionRange(target.value.length, target.value.length);
};

/** An `onKeyDown` handler for a search field with its results: the arrow keys move the focus between them. */
export function walkResults(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('input, button')];
  stops[stops.indexOf(event.target as HTMLElement) + step]?.focus();
}
