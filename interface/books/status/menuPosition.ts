const MENU_GAP_PX = 6;
const MENU_ESTIMATED_HEIGHT_PX = 156;
const MENU_ESTIMATED_WIDTH_PX = 136;
const VIEWPORT_MARGIN_PX = 8;

export interface MenuPosition {
  top: number;
  left: number;
  placement: 'top' | 'bottom';
}

/** Below the button if the menu fits there, else on the side with more room. Without `menu`, its size is estimated. */
export function computeMenuPosition(
  button: Pick<DOMRect, 'top' | 'bottom' | 'left' | 'right'>,
  menu: { width: number; height: number } | null,
  menuAlign: 'start' | 'end',
): MenuPosition {
  const height = menu?.height ?? MENU_ESTIMATED_HEIGHT_PX;
  const width = menu?.width ?? MENU_ESTIMATED_WIDTH_PX;
  const below = window.innerHeight - button.bottom - MENU_GAP_PX;
  const above = button.top - MENU_GAP_PX;
  const isAbove = below < height && above >= below;
  const left = menuAlign === 'end' ? button.right - width : button.left;
  return {
    top: isAbove ? button.top - MENU_GAP_PX - height : button.bottom + MENU_GAP_PX,
    left: Math.max(VIEWPORT_MARGIN_PX, Math.min(left, window.innerWidth - width - VIEWPORT_MARGIN_PX)),
    placement: isAbove ? 'top' : 'bottom',
  };
}
