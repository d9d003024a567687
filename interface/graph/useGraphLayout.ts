import { useEffect, useMemo, useRef, useState } from 'react';
import type { GraphSnapshot } from '../../shared/records';
import { keyOf, sourceKey, targetKey } from './filter';
import {
  arrangeGraph,
  type Coordinates,
  computeGraphLayout,
  fitIntoFrame,
  type GraphLayout,
  readGraphShape,
} from './layout';
import { DEFAULT_GRAPH_HEIGHT, DEFAULT_GRAPH_WIDTH } from './view';

export interface ShownLayout extends GraphLayout {
  /** False while a new layout is being computed. Positions and degrees are then those of the previous layout. */
  isSettled: boolean;
}

/** Up to this number a layout takes less than a tenth of a second. Larger ones run in a worker. */
const FEW_NODES = 200;
const FRAME = { targetWidth: DEFAULT_GRAPH_WIDTH, targetHeight: DEFAULT_GRAPH_HEIGHT };

/** Lays the graph out whenever its nodes or edges change, and not when only their colours or names do. */
export function useGraphLayout(snapshot: GraphSnapshot): ShownLayout {
  const graph = useStableSnapshot(snapshot);
  const [fromWorker, setFromWorker] = useState<{ graph: GraphSnapshot; layout: GraphLayout } | null>(null);
  const isSmall = graph.nodes.length <= FEW_NODES;

  useEffect(() => {
    if (isSmall) return;
    const shape = readGraphShape(graph.nodes, graph.edges);
    const show = (coordinates: Coordinates) =>
      setFromWorker({ graph, layout: fitIntoFrame(graph.nodes, shape, coordinates, FRAME) });
    const worker = new Worker(new URL('./layout.worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<Coordinates>) => show(data);
    worker.onerror = () => show(arrangeGraph(shape));
    worker.postMessage(shape);
    return () => worker.terminate();
  }, [graph, isSmall]);

  const last = useRef<GraphLayout>({ positions: new Map(), degrees: new Map() });
  const layout = useMemo((): ShownLayout => {
    if (isSmall) return { ...computeGraphLayout(graph.nodes, graph.edges, FRAME), isSettled: true };
    if (fromWorker?.graph === graph) return { ...fromWorker.layout, isSettled: true };
    return { ...last.current, isSettled: false };
  }, [graph, isSmall, fromWorker]);
  useEffect(() => {
    if (layout.isSettled) last.current = layout;
  }, [layout]);
  return layout;
}

/** Returns the same snapshot as long as new ones have the same nodes and edges, so that no new layout starts. */
function useStableSnapshot(snapshot: GraphSnapshot): GraphSnapshot {
  const stable = useRef(snapshot);
  return useMemo(() => {
    if (!hasSameShape(stable.current, snapshot)) stable.current = snapshot;
    return stable.current;
  }, [snapshot]);
}

const hasSameShape = (a: GraphSnapshot, b: GraphSnapshot): boolean =>
  areEqual(a.nodes, b.nodes, keyOf) &&
  areEqual(a.edges, b.edges, (edge) => `${sourceKey(edge)} ${targetKey(edge)}`);

const areEqual = <One>(some: One[], others: One[], read: (one: One) => string): boolean =>
  some.length === others.length && some.every((one, index) => read(one) === read(others[index] as One));
