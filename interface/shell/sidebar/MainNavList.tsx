/*
 * Draws the navigation menu and keeps the author's arrangement of it. Once the plugins are ready,
 * the stored preferences are turned into a `Navigation`; the first drop or toggle puts a changed
 * copy into the frame state, and from then on that copy is used instead. While drawing, its layout
 * is reconciled with the available sections and walked recursively, one row per node. Drops and
 * toggles go both to the frame state, which redraws the menu at once, and to
 * `onNavPreferencesChange` for storage.
 */
import { ChevronDown, ChevronRight } from 'lucide-react';
import { type CSSProperties, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { NavLayoutNode, WorkspacePreferences } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import type { SectionId } from '../../session/store';
import { IconButton, List, Row, Skeleton, StatusCallout } from '../../ui';
import { readUiPreferences, UI_PREFERENCES_CHANGED_EVENT } from '../../ui/theme/preferences';
import { openFromMenu } from '../frame/railRouting';
import { useFrameState, useSession, useSessionState } from '../useSession';
import { dropIndicatorInset, type NavDropTarget, type NavRow } from './dropTarget';
import styles from './MainNavList.module.css';
import { getAvailableNavigationItems, type NavigationItem } from './navigationItems';
import {
  collectLayoutKeys,
  DEFAULT_EXPANDED_NAV_KEYS,
  getCanonicalNavKeyOrder,
  hydrateNavLayout,
  layoutStructureSignature,
  moveNavItem,
  type NavLayout,
  type NavOrderMode,
  parseLayoutNodes,
  reconcileNavLayout,
  resolveNavOrderMode,
  visibleNavLayout,
} from './navLayout';
import { useNavDrag } from './useNavDrag';

/** The navigation menu as the author has arranged it. */
export interface Navigation {
  layout: NavLayout;
  mode: NavOrderMode;
  expandedKeys: ReadonlySet<string>;
  /**
   * False if the preferences held neither a layout that could be parsed nor an order mode. Copies
   * made by drops and toggles carry it along unchanged.
   */
  wasStored: boolean;
}

function readNavigation(
  { navLayout, navOrderMode, navExpandedKeys = [] }: WorkspacePreferences,
  availableKeys: readonly string[],
): Navigation {
  const stored = parseLayoutNodes(navLayout);
  // An empty list of expanded keys is ambiguous, so the layout decides. With a stored layout, it
  // means that the author closed every group; without one, it counts as a fresh start and the
  // default groups open.
  const hasDefaults = !stored && navExpandedKeys.length === 0;
  return {
    layout: hydrateNavLayout(stored, availableKeys, navOrderMode),
    mode: resolveNavOrderMode(stored, navOrderMode),
    expandedKeys: new Set(hasDefaults ? DEFAULT_EXPANDED_NAV_KEYS : navExpandedKeys),
    wasStored: Boolean(stored || navOrderMode),
  };
}

/** The navigation menu: a tree of sections that the author can rearrange by drag and drop. */
export function MainNavList() {
  const t = useTranslation();
  const session = useSession();
  const { callbacks, frame } = session;
  const { onNavPreferencesChange } = callbacks;
  const { activeSection, enabledPluginIds, pluginStatus, preferences } = useSessionState((state) => ({
    activeSection: state.activeSection,
    enabledPluginIds: state.enabledPluginIds,
    pluginStatus: state.pluginStatus,
    preferences: state.workspacePreferences,
  }));
  // Layout nodes carry just keys, so icons and labels are looked up here when the rows are drawn.
  const items = new Map(getAvailableNavigationItems(enabledPluginIds, t).map((item) => [item.key, item]));
  const availableKeys = getCanonicalNavKeyOrder([...items.keys()]);

  // The menu as changed since the start. The stored one won't do: if all its groups are closed, the default ones open.
  const changed = useFrameState((state) => state.navigation);
  // Null until the plugins are ready, because `availableKeys` depends on which of them are
  // enabled. A skeleton is drawn meanwhile.
  const navigation =
    changed ?? (pluginStatus === 'ready' ? readNavigation(preferences, availableKeys) : null);
  const setNavigation = (next: Navigation) => frame.setState({ navigation: next });
  // Compared with `false` so that a menu still loading, where this is undefined, doesn't count as
  // unset.
  const isUnset = navigation?.wasStored === false;
  // An effect event sees the latest callback without being a dependency, so a new callback doesn't
  // store the mode again.
  const storeOrder = useEffectEvent(() => onNavPreferencesChange({ navOrderMode: 'default' }));
  useEffect(() => {
    if (isUnset) storeOrder();
  }, [isUnset]);

  // One map for the component's whole life: the rows enter and remove themselves through their
  // refs, and `useNavDrag` gets the same object.
  const rows = useRef(new Map<string, NavRow>()).current;
  const layout = navigation && reconcileNavLayout(navigation.layout, availableKeys, navigation.mode);

  // Works on the reconciled layout, which is the one the author sees, and not on the one last kept
  // in the frame state.
  function applyDrop(draggingKey: string, { key, position }: NavDropTarget) {
    if (!navigation || !layout) return;
    const moved = moveNavItem(layout, draggingKey, key, position);
    // A drop that leaves the tree as it was must not switch the order mode to 'custom' or store
    // anything.
    if (layoutStructureSignature(moved) === layoutStructureSignature(layout)) return;
    const expandedKeys = new Set(navigation.expandedKeys);
    // Opens the new parent, or else the entry would vanish into a closed group.
    if (position === 'child') expandedKeys.add(key);
    setNavigation({ ...navigation, layout: moved, mode: 'custom', expandedKeys });
    onNavPreferencesChange({
      navLayout: moved,
      navOrderMode: 'custom',
      navExpandedKeys: [...expandedKeys],
    });
  }
  const { draggingKey, dropTarget, startPointerDrag } = useNavDrag(rows, applyDrop);

  function toggleExpanded(key: string) {
    if (!navigation) return;
    const expandedKeys = new Set(navigation.expandedKeys);
    // `delete` returns false if the key was absent, so the key is added just when there was
    // nothing to remove.
    if (!expandedKeys.delete(key)) expandedKeys.add(key);
    setNavigation({ ...navigation, expandedKeys });
    // Layout and mode are left out, so opening a group doesn't turn the default order into a
    // custom one.
    onNavPreferencesChange({ navExpandedKeys: [...expandedKeys] });
  }

  // Called before the early returns below, since React needs the same hooks in the same order at
  // every render.
  const hasDepthCues = useDepthCues();
  if (pluginStatus === 'error')
    return (
      <div className={styles.navigation}>
        <StatusCallout variant="error">{t('nav.loadFailed')}</StatusCallout>
      </div>
    );
  if (!navigation || !layout)
    return (
      <div className={styles.navigation} aria-busy="true">
        <Skeleton lines={5} label={t('common.loading')} className={styles.loading} />
      </div>
    );

  const { expandedKeys } = navigation;
  // A group that has lost its last child counts as closed even if its key is still among the
  // expanded ones.
  const isOpen = ({ key, children }: NavLayoutNode) => children.length > 0 && expandedKeys.has(key);
  const shown = visibleNavLayout(layout, availableKeys);
  // Without depth cues the list is empty, so `activeIndex` is -1 and no row fades except a dragged
  // one. The same happens if the current page's row is hidden in a closed group.
  const visibleKeys = hasDepthCues ? collectLayoutKeys(pruneClosed(shown, isOpen)) : [];
  const activeIndex = visibleKeys.indexOf(activeSection);

  const drawRow = (node: NavLayoutNode, { icon, label }: NavigationItem, depth: number) => {
    const { key, children } = node;
    const drop = dropTarget?.key === key && key !== draggingKey ? dropTarget.position : undefined;
    return (
      <Row
        ref={(element) => {
          // React calls the returned function when the row goes away, and also before a new ref
          // callback is attached. That keeps `depth` up to date when a row is drawn at another
          // level.
          if (!element) return;
          rows.set(key, { key, depth, element });
          return () => void rows.delete(key);
        }}
        icon={icon}
        current={key === activeSection}
        className={styles.row}
        data-fade={getNavFade(visibleKeys.indexOf(key), activeIndex, key === draggingKey)}
        data-drop={drop}
        style={drop && ({ '--drop-inset': `${dropIndicatorInset(depth, drop)}px` } as CSSProperties)}
        onPointerDown={(event) => {
          // A press on the arrow must toggle the group, not start a drag. The target may be the
          // icon inside the button, hence `closest`.
          const isToggle = event.target instanceof Element && event.target.closest('[data-toggle]');
          if (!isToggle) startPointerDrag(event, key);
        }}
        onClick={() => openFromMenu(session, key as SectionId)}
        actions={
          children.length > 0 && (
            <IconButton
              size="small"
              data-toggle
              icon={isOpen(node) ? ChevronDown : ChevronRight}
              label={t(isOpen(node) ? 'nav.collapseSection' : 'nav.expandSection')}
              onClick={() => toggleExpanded(key)}
            />
          )
        }
      >
        {label}
      </Row>
    );
  };
  const drawNodes = (nodes: NavLayout, depth: number): ReactNode[] =>
    nodes.map((node) => {
      // A node whose key has no item is skipped together with its children.
      const item = items.get(node.key);
      return (
        item && (
          <div key={node.key}>
            {drawRow(node, item, depth)}
            {isOpen(node) && <List nested>{drawNodes(node.children, depth + 1)}</List>}
          </div>
        )
      );
    });
  return (
    <nav className={styles.navigation}>
      <List>{drawNodes(shown, 0)}</List>
    </nav>
  );
}

/**
 * Closed groups stay in the list but lose their children, so that distances are counted over the
 * rows on screen. If a closed group of three stands between two rows, those rows are two apart,
 * not five.
 */
const pruneClosed = (nodes: NavLayout, isOpen: (node: NavLayoutNode) => boolean): NavLayout =>
  nodes.map((node) => ({ ...node, children: isOpen(node) ? pruneClosed(node.children, isOpen) : [] }));

/** The fading of a row: while dragged, or, if the author wants it, by its distance from the current page's row. */
function getNavFade(index: number, activeIndex: number, isDragged: boolean) {
  if (isDragged) return 'dragged';
  // With the current row at index 2, rows 1 and 3 are 'near', rows 0 and 4 are 'far', and row 2
  // itself has no fading.
  if (activeIndex < 0 || index === activeIndex) return undefined;
  return Math.abs(index - activeIndex) === 1 ? 'near' : 'far';
}

/**
 * Follows the preference while the menu is open: the change event only signals that something
 * changed, so the value is read again.
 */
function useDepthCues(): boolean {
  const [isOn, setIsOn] = useState(() => readUiPreferences().sidebarNavHierarchy);
  useEffect(() => {
    const read = () => setIsOn(readUiPreferences().sidebarNavHierarchy);
    window.addEventListener(UI_PREFERENCES_CHANGED_EVENT, read);
    return () => window.removeEventListener(UI_PREFERENCES_CHANGED_EVENT, read);
  }, []);
  return isOn;
}
