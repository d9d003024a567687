/**
 * The tree of the navigation menu, as immutable data. In a layout that the author has changed, entries of disabled
 * features keep their position, and are only hidden (`visibleNavLayout`).
 */
import type { NavLayoutNode, WorkspacePreferences } from '../../../shared/records';

export type NavLayout = NavLayoutNode[];
export type NavOrderMode = NonNullable<WorkspacePreferences['navOrderMode']>;
export type NavDropPosition = 'before' | 'after' | 'child';

const node = (key: string, ...children: string[]): NavLayoutNode => ({
  key,
  children: children.map((child) => ({ key: child, children: [] })),
});

export const DEFAULT_NAV_LAYOUT_TEMPLATE: NavLayout = [
  node('home'),
  node('manuscripts', 'characters', 'items', 'worldbuilding', 'timeline', 'authors', 'writing-stats'),
  node('notes'),
  node('research'),
  node('blog-posts'),
  node('newsletter-issues'),
  node('graph'),
  node('library', 'reference-library', 'media', 'tags'),
  node('settings', 'plugins', 'activity'),
];

export const DEFAULT_EXPANDED_NAV_KEYS = ['manuscripts', 'library', 'settings'];

export const collectLayoutKeys = (layout: NavLayout): string[] =>
  layout.flatMap(({ key, children }) => [key, ...collectLayoutKeys(children)]);

export function findNode(layout: NavLayout, key: string): NavLayoutNode | null {
  for (const candidate of layout) {
    const found = candidate.key === key ? candidate : findNode(candidate.children, key);
    if (found) return found;
  }
  return null;
}

const isKeyInSubtree = (root: NavLayoutNode, key: string): boolean => findNode([root], key) !== null;

export const cloneNode = ({ key, children }: NavLayoutNode): NavLayoutNode => ({
  key,
  children: children.map(cloneNode),
});

/** Replaces the first node with this key by the result of `change`. Returns null if there is none. */
function replaceNode(
  layout: NavLayout,
  key: string,
  change: (found: NavLayoutNode) => NavLayoutNode[],
): NavLayout | null {
  for (const [index, candidate] of layout.entries()) {
    const children = candidate.key === key ? null : replaceNode(candidate.children, key, change);
    const replacement = candidate.key === key ? change(candidate) : children && [{ ...candidate, children }];
    if (replacement) return layout.toSpliced(index, 1, ...replacement);
  }
  return null;
}

export function removeNode(
  layout: NavLayout,
  key: string,
): { layout: NavLayout; removed: NavLayoutNode | null } {
  const found = findNode(layout, key);
  return { layout: replaceNode(layout, key, () => []) ?? layout, removed: found && cloneNode(found) };
}

const insertRelative = (
  layout: NavLayout,
  targetKey: string,
  position: 'before' | 'after',
  added: NavLayoutNode,
): NavLayout | null =>
  replaceNode(layout, targetKey, (target) => (position === 'before' ? [added, target] : [target, added]));

const insertChild = (layout: NavLayout, parentKey: string, added: NavLayoutNode): NavLayout | null =>
  replaceNode(layout, parentKey, (parent) => [{ ...parent, children: [...parent.children, added] }]);

/** Moves an entry. It can't be moved into itself: then the same layout is returned. */
export function moveNavItem(
  layout: NavLayout,
  dragKey: string,
  targetKey: string,
  position: NavDropPosition,
): NavLayout {
  const dragged = findNode(layout, dragKey);
  if (!dragged || isKeyInSubtree(dragged, targetKey)) return layout;
  const { layout: rest, removed } = removeNode(layout, dragKey);
  if (!removed) return layout;
  const moved =
    position === 'child'
      ? insertChild(rest, targetKey, removed)
      : insertRelative(rest, targetKey, position, removed);
  return moved ?? layout;
}

/** The default layout without unavailable entries, except those that contain an available one. */
export function createDefaultNavLayout(availableKeys: readonly string[]): NavLayout {
  const prune = (nodes: NavLayout): NavLayout =>
    nodes
      .map(({ key, children }) => ({ key, children: prune(children) }))
      .filter(({ key, children }) => availableKeys.includes(key) || children.length > 0);
  const layout = prune(DEFAULT_NAV_LAYOUT_TEMPLATE);
  const known = collectLayoutKeys(layout);
  const unknown = availableKeys.filter((key) => !known.includes(key)).map((key) => node(key));
  const settings = layout.findIndex(({ key }) => key === 'settings');
  return layout.toSpliced(settings < 0 ? layout.length : settings, 0, ...unknown);
}

export const getCanonicalNavKeyOrder = (availableKeys: readonly string[]): string[] =>
  collectLayoutKeys(createDefaultNavLayout(availableKeys)).filter((key) => availableKeys.includes(key));

export function reconcileNavLayout(
  layout: NavLayout,
  availableKeys: readonly string[],
  mode: NavOrderMode,
): NavLayout {
  if (mode === 'default') return createDefaultNavLayout(availableKeys);
  const known = collectLayoutKeys(layout);
  return getCanonicalNavKeyOrder(availableKeys)
    .filter((key) => !known.includes(key))
    .reduce<NavLayout>(
      (built, key) =>
        (key === 'tags' ? insertChild(built, 'library', node(key)) : null) ?? built.concat(node(key)),
      layout,
    );
}

export const resolveNavOrderMode = (
  stored: NavLayout | null | undefined,
  mode: NavOrderMode | null | undefined,
): NavOrderMode => mode ?? (stored ? 'custom' : 'default');

export const hydrateNavLayout = (
  stored: NavLayout | null | undefined,
  defaultKeys: readonly string[],
  mode: NavOrderMode | null | undefined,
): NavLayout => reconcileNavLayout(stored ?? [], defaultKeys, resolveNavOrderMode(stored, mode));

/** The layout to show. Unavailable entries are replaced by their children. */
export const visibleNavLayout = (layout: NavLayout, availableKeys: readonly string[]): NavLayout =>
  layout.flatMap(({ key, children }) => {
    const shown = visibleNavLayout(children, availableKeys);
    return availableKeys.includes(key) ? [{ key, children: shown }] : shown;
  });

/** A text that is equal only for equal layouts. */
export const layoutStructureSignature = (layout: NavLayout): string =>
  layout
    .map(({ key, children }) => (children.length > 0 ? `${key}[${layoutStructureSignature(children)}]` : key))
    .join('|');

/** Reads a stored layout without invalid entries; null if it isn't a list. */
export function parseLayoutNodes(value: unknown): NavLayout | null {
  if (!Array.isArray(value)) return null;
  return value.flatMap((entry: unknown) => {
    if (typeof entry === 'string') return [node(entry)];
    const { key, children } = (entry ?? {}) as Partial<Record<'key' | 'children', unknown>>;
    return typeof key === 'string' && key ? [{ key, children: parseLayoutNodes(children) ?? [] }] : [];
  });
}
