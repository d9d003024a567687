/** Where the add-to-book menu and its submenus stand, in window pixels. */
export const MENU_GAP = 6;
const SUBMENU_GAP = 4;
export const SUBMENU_WIDTH = 208;
export const VIEWPORT_MARGIN = 8;
const MAIN_MENU_ITEM_HEIGHT = 36;
const MAIN_MENU_EXTRA = 18;

type Rectangle = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom' | 'width'>;
type VerticalStyle = { top: number } | { bottom: number };

/** What the main menu is taken for until it has been measured. */
const estimateMainMenuHeight = (): number => 6 * MAIN_MENU_ITEM_HEIGHT + MAIN_MENU_EXTRA;

/** In a window too narrow for both margins, the left one holds. */
const clampHorizontal = (left: number, width: number): number =>
  Math.max(VIEWPORT_MARGIN, Math.min(left, window.innerWidth - width - VIEWPORT_MARGIN));

/** The preferred side when the height fits there, else the side it fits, else the larger one. */
function shouldOpenAbove(anchor: Rectangle, height: number, prefersAbove = true): boolean {
  const above = anchor.top - VIEWPORT_MARGIN - MENU_GAP;
  const below = window.innerHeight - anchor.bottom - VIEWPORT_MARGIN - MENU_GAP;
  if (height <= above && height <= below) return prefersAbove;
  if (height <= above || height <= below) return height <= above;
  return above >= below;
}

function getMainMenuVerticalStyle(anchor: Rectangle, height: number): VerticalStyle {
  if (shouldOpenAbove(anchor, height)) return { bottom: window.innerHeight - anchor.top + MENU_GAP };
  const lowest = Math.max(VIEWPORT_MARGIN, window.innerHeight - VIEWPORT_MARGIN - height);
  return { top: Math.min(anchor.bottom + MENU_GAP, lowest) };
}

export const getMainMenuStyle = (trigger: Rectangle, menuHeight: number) => ({
  left: trigger.left,
  width: trigger.width,
  ...getMainMenuVerticalStyle(trigger, menuHeight > 0 ? menuHeight : estimateMainMenuHeight()),
});

/** Beside the row, on its other side where the window ends. */
function getSubmenuHorizontalStyle(anchor: Rectangle): { left: number } {
  const right = anchor.right + SUBMENU_GAP;
  if (right + SUBMENU_WIDTH <= window.innerWidth - VIEWPORT_MARGIN) return { left: right };
  const left = anchor.left - SUBMENU_WIDTH - SUBMENU_GAP;
  return { left: left >= VIEWPORT_MARGIN ? left : clampHorizontal(right, SUBMENU_WIDTH) };
}

/** Level with the row's top, else with its bottom, else as far up as the window allows. */
function getSubmenuVerticalStyle(anchor: Rectangle, height: number): VerticalStyle {
  if (height <= window.innerHeight - anchor.top - VIEWPORT_MARGIN) return { top: anchor.top };
  if (height <= anchor.bottom - VIEWPORT_MARGIN) return { bottom: window.innerHeight - anchor.bottom };
  return { top: Math.max(VIEWPORT_MARGIN, window.innerHeight - VIEWPORT_MARGIN - height) };
}

export const getSubmenuStyle = (anchor: Rectangle, submenuHeight: number) => ({
  ...getSubmenuHorizontalStyle(anchor),
  ...getSubmenuVerticalStyle(anchor, submenuHeight),
});
