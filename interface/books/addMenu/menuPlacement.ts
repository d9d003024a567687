/** Computes the positions of the add-to-book menu and its submenus, in window pixels. */
export const MENU_GAP = 6;
const SUBMENU_GAP = 4;
export const SUBMENU_WIDTH = 208;
export const VIEWPORT_MARGIN = 8;
const MAIN_MENU_ITEM_HEIGHT = 36;
const MAIN_MENU_EXTRA = 18;

type Rectangle = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom' | 'width'>;
type VerticalStyle = { top: number } | { bottom: number };

/** Used while the menu's measured height is 0. */
const estimateMainMenuHeight = (): number => 6 * MAIN_MENU_ITEM_HEIGHT + MAIN_MENU_EXTRA;

/** Keeps the menu within the window. If the window is too narrow for it, the left margin wins. */
const clampHorizontal = (left: number, width: number): number =>
  Math.max(VIEWPORT_MARGIN, Math.min(left, window.innerWidth - width - VIEWPORT_MARGIN));

/** If the menu fits above and below its button, `prefersAbove` decides; else it opens where there is more room. */
function shouldOpenAbove(anchor: Rectangle, height: number, prefersAbove = true): boolean {
  const above = anchor.top - VIEWPORT_MARGIN - MENU_GAP;
  const below = window.innerHeight - anchor.bottom - VIEWPORT_MARGIN - MENU_GAP;
  if (height <= above && height <= below) return prefersAbove;
  if (height <= above || height <= below) return height <= above;
  return above >= below;
}

function getMainMenuVerticalStyle(anchor: Rectangle, height: number): VerticalStyle {
  const lowest = Math.max(VIEWPORT_MARGIN, window.innerHeight - VIEWPORT_MARGIN - height);
  if (shouldOpenAbove(anchor, height))
    return { bottom: Math.min(window.innerHeight - anchor.top + MENU_GAP, lowest) };
  return { top: Math.min(anchor.bottom + MENU_GAP, lowest) };
}

export const getMainMenuStyle = (trigger: Rectangle, menuHeight: number) => ({
  left: trigger.left,
  width: trigger.width,
  ...getMainMenuVerticalStyle(trigger, menuHeight > 0 ? menuHeight : estimateMainMenuHeight()),
});

/** Places a submenu to the right of its menu item, or to the left if it would leave the window. */
function getSubmenuHorizontalStyle(anchor: Rectangle): { left: number } {
  const right = anchor.right + SUBMENU_GAP;
  if (right + SUBMENU_WIDTH <= window.innerWidth - VIEWPORT_MARGIN) return { left: right };
  const left = anchor.left - SUBMENU_WIDTH - SUBMENU_GAP;
  return { left: left >= VIEWPORT_MARGIN ? left : clampHorizontal(right, SUBMENU_WIDTH) };
}

/** Aligns a submenu with the top of its menu item, else with the item's bottom, else with that of the window. */
function getSubmenuVerticalStyle(anchor: Rectangle, height: number): VerticalStyle {
  if (height <= window.innerHeight - anchor.top - VIEWPORT_MARGIN) return { top: anchor.top };
  if (height <= anchor.bottom - VIEWPORT_MARGIN) return { bottom: window.innerHeight - anchor.bottom };
  return { top: Math.max(VIEWPORT_MARGIN, window.innerHeight - VIEWPORT_MARGIN - height) };
}

export const getSubmenuStyle = (anchor: Rectangle, submenuHeight: number) => ({
  ...getSubmenuHorizontalStyle(anchor),
  ...getSubmenuVerticalStyle(anchor, submenuHeight),
});
