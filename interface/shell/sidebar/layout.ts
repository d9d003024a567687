import { createStore } from '../../session/observable';

/** The sidebars' widths in pixels, and whether they are collapsed. Stored for the installation, not per workspace. */
export interface SidebarLayout {
  left: number;
  right: number;
  leftCollapsed: boolean;
  rightCollapsed: boolean;
}

const DEFAULT_LEFT_SIDEBAR_WIDTH = 268;
const DEFAULT_RIGHT_SIDEBAR_WIDTH = 360;
const MIN_LEFT_SIDEBAR_WIDTH = 200;
const MAX_LEFT_SIDEBAR_WIDTH = 420;
const MIN_RIGHT_SIDEBAR_WIDTH = 280;
const MAX_RIGHT_SIDEBAR_WIDTH = 560;
/** The main column is narrower than this only if both sidebars have their minimum widths. */
const MIN_EDITOR_WIDTH = 520;
const RESIZE_HANDLE_WIDTH = 4;

const STORAGE_KEY = 'lorewick.sidebar-layout';

const clamp = (width: number, min: number, max: number) => Math.min(max, Math.max(min, width));
const clampLeftSidebarWidth = (width: number) => clamp(width, MIN_LEFT_SIDEBAR_WIDTH, MAX_LEFT_SIDEBAR_WIDTH);
const clampRightSidebarWidth = (width: number) =>
  clamp(width, MIN_RIGHT_SIDEBAR_WIDTH, MAX_RIGHT_SIDEBAR_WIDTH);

function loadSidebarLayout(): SidebarLayout {
  const stored = readStored();
  const width = (value: unknown, otherwise: number) =>
    Number.isFinite(value) ? (value as number) : otherwise;
  return {
    left: clampLeftSidebarWidth(width(stored?.left, DEFAULT_LEFT_SIDEBAR_WIDTH)),
    right: clampRightSidebarWidth(width(stored?.right, DEFAULT_RIGHT_SIDEBAR_WIDTH)),
    leftCollapsed: stored?.leftCollapsed === true,
    rightCollapsed: stored?.rightCollapsed === true,
  };
}

function readStored(): Partial<Record<keyof SidebarLayout, unknown>> | null {
  try {
    return JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null');
  } catch {
    return null;
  }
}

function saveSidebarLayout({ left, right, leftCollapsed, rightCollapsed }: SidebarLayout): void {
  const layout = {
    left: clampLeftSidebarWidth(left),
    right: clampRightSidebarWidth(right),
    leftCollapsed,
    rightCollapsed,
  };
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(layout));
  } catch {
    // Without storage, the layout lasts until the window closes.
  }
}

/** The current layout. It is stored at every toggle, but not while a sidebar is being resized. */
export function createSidebarLayout() {
  const store = createStore(loadSidebarLayout());
  const persistLayout = () => saveSidebarLayout(store.getState());
  return {
    store,
    persistLayout,
    toggleLeftCollapsed() {
      store.setState(({ leftCollapsed }) => ({ leftCollapsed: !leftCollapsed }));
      persistLayout();
    },
    toggleRightCollapsed() {
      store.setState(({ rightCollapsed }) => ({ rightCollapsed: !rightCollapsed }));
      persistLayout();
    },
    resizeLeft: (delta: number) =>
      store.setState(({ left }) => ({ left: clampLeftSidebarWidth(left + delta) })),
    resizeRight: (delta: number) =>
      store.setState(({ right }) => ({ right: clampRightSidebarWidth(right + delta) })),
  };
}

/** Fits the stored widths to the window. If it is narrow, two sidebars keep their minimums; the main column doesn't. */
export function getResponsiveSidebarWidths({
  viewportWidth,
  leftWidth,
  rightWidth,
  showLeft,
  showRight,
}: {
  viewportWidth: number;
  leftWidth: number;
  rightWidth: number;
  showLeft: boolean;
  showRight: boolean;
}): { left: number; right: number } {
  const handles = RESIZE_HANDLE_WIDTH * (Number(showLeft) + Number(showRight));
  const available = Math.max(0, viewportWidth - MIN_EDITOR_WIDTH - handles);
  if (!showLeft || !showRight)
    return {
      left: showLeft ? Math.min(leftWidth, available) : 0,
      right: showRight ? Math.min(rightWidth, available) : 0,
    };
  const left = Math.min(leftWidth, Math.max(MIN_LEFT_SIDEBAR_WIDTH, available - MIN_RIGHT_SIDEBAR_WIDTH));
  return { left, right: Math.min(rightWidth, Math.max(MIN_RIGHT_SIDEBAR_WIDTH, available - left)) };
}

export type SidebarLayoutStore = ReturnType<typeof createSidebarLayout>;
