import {
  type CSSProperties,
  createContext,
  type ReactNode,
  type RefObject,
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import { createPortal } from 'react-dom';
import { classes } from './classes';
import { useEscape } from './escape';
import { keepTabInside, useReturnFocus } from './focus';
import styles from './Popup.module.css';
import { useDoubleClickGuard } from './presses';

/** The z-index of popups. A dialog provides a higher one, for the popups that open in it. */
export const PopupLayer = createContext('var(--z-popup)');

/** What a popup opens at: an element, or a point in the window, e.g. that of a right click. */
export type Anchor = Element | { x: number; y: number };

/** Distances to the window's edges. With `bottom`, the popup grows upwards. */
export interface Placement {
  left: number;
  top?: number;
  bottom?: number;
}
/** Computes the position of a popup. */
export type PlacePopup = (anchor: Element, popup: HTMLElement) => Placement;

const GAP = 4;
const WINDOW_MARGIN = 8;

const edges = (anchor: Anchor) =>
  anchor instanceof Element
    ? anchor.getBoundingClientRect()
    : { left: anchor.x, right: anchor.x, top: anchor.y, bottom: anchor.y };

/** Beside or below the anchor, or on its opposite side if the window has no room there. */
function placeBeside(
  anchor: Anchor,
  popup: HTMLElement,
  side: 'below' | 'beside',
  align: 'start' | 'end',
): Placement {
  const at = edges(anchor);
  const { offsetWidth: width, offsetHeight: height } = popup;
  const { innerWidth, innerHeight } = window;
  let left = align === 'end' ? at.right - width : at.left;
  let top = at.bottom + GAP;
  if (side === 'beside') {
    left = at.right + GAP + width <= innerWidth - WINDOW_MARGIN ? at.right + GAP : at.left - GAP - width;
    top = at.top - 5; // aligns the first row of a submenu with the row that opened it
  } else if (top + height > innerHeight - WINDOW_MARGIN && at.top - GAP - height >= WINDOW_MARGIN) {
    top = at.top - GAP - height;
  }
  return {
    left: Math.max(WINDOW_MARGIN, Math.min(left, innerWidth - WINDOW_MARGIN - width)),
    top: Math.max(WINDOW_MARGIN, Math.min(top, innerHeight - WINDOW_MARGIN - height)),
  };
}

const inPixels = (length: number | undefined) => (length === undefined ? '' : `${length}px`);

/** Calls `onClose` for a click outside the popup, its anchor and the popups opened from it. */
function useOutsidePress(anchor: Anchor, onClose: () => void): () => void {
  // React bubbles events from a popup to the one that opened it, although their elements aren't nested in the page.
  const isInside = useRef(false);
  const close = useEffectEvent(onClose);
  useEffect(() => {
    const onPress = (event: PointerEvent) => {
      const onAnchor = anchor instanceof Element && anchor.contains(event.target as Node);
      if (!isInside.current && !onAnchor) close();
      isInside.current = false;
    };
    document.addEventListener('pointerdown', onPress);
    return () => document.removeEventListener('pointerdown', onPress);
  }, [anchor]);
  return () => {
    isInside.current = true;
  };
}

export interface PopupProps {
  /** A popup is open while it is rendered: `{anchor && <Popup anchor={anchor} ...>}`. */
  anchor: Anchor;
  /** Called by Escape and by a click outside, and by Tab unless the role is "dialog". */
  onClose: () => void;
  /** The accessible name. */
  label: string;
  role?: 'dialog' | 'menu' | 'listbox';
  width?: number;
  side?: 'below' | 'beside';
  align?: 'start' | 'end';
  /** Replaces the default positioning, if the anchor is an element. */
  place?: PlacePopup;
  /** Doesn't take the focus, e.g. for suggestions while typing. */
  keepFocus?: boolean;
  /** A popup above its anchor never shrinks: otherwise its search field would move when results are filtered out. */
  keepHeight?: boolean;
  className?: string;
  style?: CSSProperties;
  ref?: RefObject<HTMLDivElement | null>;
  onKeyDown?: (event: React.KeyboardEvent<HTMLDivElement>) => void;
  children: ReactNode;
}

export function Popup({
  anchor,
  onClose,
  label,
  role = 'dialog',
  width,
  side = 'below',
  align = 'start',
  place,
  keepFocus,
  keepHeight,
  className,
  style,
  ref,
  onKeyDown,
  children,
}: PopupProps) {
  const own = useRef<HTMLDivElement>(null);
  const popup = ref ?? own;
  const zIndex = useContext(PopupLayer);
  const markInside = useOutsidePress(anchor, onClose);
  useEscape(onClose);
  useReturnFocus(popup);
  const presses = useDoubleClickGuard();

  useLayoutEffect(() => {
    const element = popup.current;
    if (!element) return;
    const update = () => {
      const { left, top, bottom } =
        place && anchor instanceof Element
          ? place(anchor, element)
          : placeBeside(anchor, element, side, align);
      if (keepHeight && top && top < edges(anchor).top)
        element.style.minHeight = inPixels(element.offsetHeight);
      Object.assign(element.style, { left: inPixels(left), top: inPixels(top), bottom: inPixels(bottom) });
    };
    update();
    const size = new ResizeObserver(update);
    size.observe(element);
    window.addEventListener('resize', update);
    window.addEventListener('scroll', update, true);
    return () => {
      size.disconnect();
      window.removeEventListener('resize', update);
      window.removeEventListener('scroll', update, true);
    };
  }, [anchor, side, align, place, keepHeight, popup]);

  useEffect(() => {
    const element = popup.current;
    if (keepFocus || !element || element.contains(document.activeElement)) return;
    const first =
      element.querySelector<HTMLElement>('[autofocus], [data-autofocus]') ??
      element.querySelector<HTMLElement>('input, textarea, select, button');
    (first ?? element).focus({ preventScroll: true });
  }, [keepFocus, popup]);

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: it always has a role
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: each of the possible roles takes a label
    <div
      ref={popup}
      role={role}
      aria-label={label}
      tabIndex={-1}
      data-layer
      {...presses}
      onPointerDownCapture={markInside}
      onKeyDown={(event) => {
        onKeyDown?.(event);
        if (role === 'dialog') keepTabInside(event);
        else if (event.key === 'Tab') {
          // Tab moves on from the anchor: the popup itself is the last element of the page.
          if (anchor instanceof HTMLElement) anchor.focus();
          else event.preventDefault();
          onClose();
        }
      }}
      className={classes(styles.popup, className)}
      style={{ width, zIndex, ...style }}
    >
      {children}
    </div>,
    document.body,
  );
}
