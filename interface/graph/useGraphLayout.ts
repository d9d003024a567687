import { useEffect, useMemo, useRef, useState } from 'react';
import type { GraphSnapshot } from '../../shared/records';
import { keyOf, sourceKey, targetKey } from './filter';
import { computeGraphLayout, type GraphLayout, seedGraphLayout } from './layout';
import { DEFAULT_GRAPH_HEIGHT, DEFAULT_GRAPH_WIDTH } from './view';

export interface ShownLayout extends GraphLayout {
  /** Whether it is the graph's own; until then the last picture stays, or the nodes stand as they were strewn. */
  isSettled: boolean;
}

/** A layout of so many nodes takes less than a tenth of a second; larger ones would hold the page. */
const FEW_NODES = 200;
const FRAME = { targetWidth: DEFAULT_GRAPH_WIDTH, targetHeight: DEFAULT_GRAPH_HEIGHT };

/** Lays the graph out whenever its nodes or edges change, and not when only their colours or names do. */
export function useGraphLayout(snapshot: GraphSnapshot): ShownLayout {
  const graph = useUnchanged(snapshot);
  const [late, setLate] = useState<{ graph: GraphSnapshot; layout: GraphLayout } | null>(null);
  const isSmall = graph.nodes.length <= FEW_NODES;

  useEffect(() => {
    if (isSmall) return;
    const nodes = graph.nodes.map(({ type, id }) => ({ type, id }));
    const edges = graph.edges.map(({ sourceType, sourceId, targetType, targetId }) => ({
      sourceType,
      sourceId,
      targetType,
      targetId,
    }));
    const worker = new Worker(new URL('./layout.worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<GraphLayout>) => setLate({ graph, layout: data });
    worker.onerror = () => setLate({ graph, layout: computeGraphLayout(nodes, edges, FRAME) });
    worker.postMessage([nodes, edges, FRAME]);
    return () => worker.terminate();
  }, [graph, isSmall]);

  const last = useRef<GraphLayout | null>(null);
  const layout = useMemo((): ShownLayout => {
    if (isSmall) return { ...computeGraphLayout(graph.nodes, graph.edges, FRAME), isSettled: true };
    if (late?.graph === graph) return { ...late.layout, isSettled: true };
    const seed = seedGraphLayout(graph.nodes, graph.edges, FRAME);
    const positions = last.current?.positions;
    const isKnown = positions && graph.nodes.some((node) => positions.has(keyOf(node)));
    return { ...seed, ...(isKnown && { positions }), isSettled: false };
  }, [graph, isSmall, late]);
  useEffect(() => {
    if (layout.isSettled) last.current = layout;
  }, [layout]);
  return layout;
}

/** The earlier snapshot for as long as the new ones have the same nodes and edges. */
function useUnchanged(snapshot: GraphSnapshot): GraphSnapshot {
  const held = useRef(snapshot);
  return useMemo(() => {
    if (shapeOf(held.current) !== shapeOf(snapshot)) held.current = snapshot;
    return held.current;
  }, [snapshot]);
}

const shapeOf = ({ nodes, edges }: GraphSnapshot): string =>
  JSON.stringify([nodes.map(keyOf), edges.map((edge) => [sourceKey(edge), targetKey(edge)])]);
