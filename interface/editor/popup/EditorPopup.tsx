import { type KeyboardEvent, useLayoutEffect, useRef } from 'react';
import { Popup, type PopupProps } from '../../ui';
import { registerPopup } from './popupOwners';

/** Arrow keys, Home and End move the focus between the buttons. In a text field they move its caret. */
function walkButtons(event: KeyboardEvent<HTMLElement>): void {
  const panel = event.currentTarget;
  const isElsewhere = !panel.contains(event.target as Node); // in a submenu, whose events React bubbles to this menu
  if (event.defaultPrevented || isElsewhere || (event.target as Element).matches('input, textarea')) return;
  const buttons = [...panel.querySelectorAll<HTMLButtonElement>('button:not(:disabled)')];
  const at = buttons.indexOf(document.activeElement as HTMLButtonElement);
  const to = { ArrowDown: at + 1, ArrowUp: Math.max(at, 0) - 1, Home: 0, End: -1 }[event.key];
  if (to === undefined || buttons.length === 0) return;
  event.preventDefault();
  buttons.at(to % buttons.length)?.focus();
}

/** The panel of the toolbar's menus, and of its form for links. */
export function EditorPopup({ onKeyDown, ref, ...popup }: PopupProps) {
  const own = useRef<HTMLDivElement>(null);
  const panel = ref ?? own;
  const { anchor } = popup;
  useLayoutEffect(() => {
    const element = panel.current;
    if (!element) return;
    element.dataset.editorPopup = 'true';
    if (!(anchor instanceof Element)) return;
    // While the anchor is hidden it has no position, and the popup would jump to a corner of the window.
    const size = new ResizeObserver(() => {
      element.style.visibility = anchor.getBoundingClientRect().width ? '' : 'hidden';
    });
    size.observe(anchor);
    const leaveOwner = registerPopup(element, anchor);
    return () => {
      size.disconnect();
      leaveOwner();
    };
  }, [anchor, panel]);
  return (
    <Popup
      {...popup}
      ref={panel}
      onKeyDown={(event) => {
        onKeyDown?.(event);
        walkButtons(event);
      }}
    />
  );
}
