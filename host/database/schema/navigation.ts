import type { NavLayoutNode } from '../../../shared/records';

/** Whether a stored navigation layout is valid. Changing an invalid one would throw, and keep the workspace closed. */
const isLayout = (nodes: unknown): boolean =>
  Array.isArray(nodes) && nodes.every((node) => node && isLayout(node.children ?? []));

/** Moves the reference library under the library in the navigation, unless the author has moved it already. */
export function reconcileReferenceLibraryNavigation(layout: NavLayoutNode[]): NavLayoutNode[] {
  if (!isLayout(layout)) return layout;
  const positionOf = (key: string) => layout.findIndex((node) => node.key === key);
  const position = positionOf('reference-library');
  const library = positionOf('library');
  const settings = positionOf('settings');
  if (position < 0 || library < 0 || layout[position]?.children?.length) return layout;
  const stoodThereByDefault = position === library + 1 || (settings >= 0 && position > settings);
  if (!stoodThereByDefault) return layout;
  const { layout: rest, removed } = removeNode(layout, 'reference-library');
  return rest.map((node) =>
    node.key === 'library' && removed ? { ...node, children: [removed, ...(node.children ?? [])] } : node,
  );
}

/** Removes the first node with this key, at any depth. Returns the remaining layout and a copy of the removed node. */
export function removeNode(
  nodes: NavLayoutNode[],
  key: string,
): { layout: NavLayoutNode[]; removed: NavLayoutNode | null } {
  for (const [i, node] of nodes.entries()) {
    if (node.key === key) return { layout: nodes.toSpliced(i, 1), removed: copyNode(node) };
    const { layout: children, removed } = removeNode(node.children ?? [], key);
    if (removed) return { layout: nodes.with(i, { ...node, children }), removed };
  }
  return { layout: nodes, removed: null };
}

const copyNode = ({ key, children }: NavLayoutNode): NavLayoutNode => ({
  key,
  children: (children ?? []).map(copyNode),
});
