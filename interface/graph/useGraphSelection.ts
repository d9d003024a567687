import { useCallback, useEffect, useMemo, useState } from 'react';
import type { GraphNode } from '../../shared/records';
import type { EntityFocus } from '../session/store';
import { keyOf } from './filter';
import type { ConnectionDepth } from './GraphSelectionBar';
import type { useGraphSnapshot } from './useGraphSnapshot';

interface Selection {
  nodeKey: string | null;
  /** The node that the canvas still has to centre. */
  pendingCenterKey: string | null;
  depth: ConnectionDepth;
}

export const NOTHING_SELECTED: Selection = { nodeKey: null, pendingCenterKey: null, depth: 0 };

/** The selected node, chosen by the author or requested by another page. Cleared when the graph no longer shows it. */
export function useGraphSelection(
  { scope, snapshot, isLoading }: ReturnType<typeof useGraphSnapshot>,
  shown: readonly GraphNode[],
  focusEntity: EntityFocus | null,
  onFocusHandled: () => void,
) {
  // `scope` identifies the loaded graph: a selection from another graph is ignored.
  const [held, setHeld] = useState({ ...NOTHING_SELECTED, scope });
  const selection: Selection = held.scope === scope ? held : NOTHING_SELECTED;
  const select = useCallback(
    (change: Partial<Selection>) =>
      setHeld((last) => ({ ...(last.scope === scope ? last : NOTHING_SELECTED), ...change, scope })),
    [scope],
  );
  const isGone =
    !isLoading && selection.nodeKey !== null && !shown.some((node) => keyOf(node) === selection.nodeKey);
  if (isGone) select(NOTHING_SELECTED);

  const focusKey = focusEntity && keyOf(focusEntity as GraphNode);
  const isFocusLoaded = useMemo(
    () => focusKey !== null && snapshot.nodes.some((node) => keyOf(node) === focusKey),
    [snapshot, focusKey],
  );
  useEffect(() => {
    if (!isFocusLoaded || !focusKey) return;
    select({ nodeKey: focusKey, pendingCenterKey: focusKey });
    onFocusHandled();
  }, [isFocusLoaded, focusKey, select, onFocusHandled]);

  return { selection, select, focusKey };
}
