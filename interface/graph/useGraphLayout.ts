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
  /** Whether it is the graph's own; until then the nodes of the last picture stay where they were. */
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
    const shape = readGraphShape(graph.nodes, graph.edges);
    const take = (coordinates: Coordinates) =>
      setLate({ graph, layout: fitIntoFrame(graph.nodes, shape, coordinates, FRAME) });
    const worker = new Worker(new URL('./layout.worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<Coordinates>) => take(data);
    worker.onerror = () => take(arrangeGraph(shape));
    worker.postMessage(shape);
    return () => worker.terminate();
  }, [graph, isSmall]);

  const last = useRef<GraphLayout>({ positions: new Map(), degrees: new Map() });
  const layout = useMemo((): ShownLayout => {
    if (isSmall) return { ...computeGraphLayout(graph.nodes, graph.edges, FRAME), isSettled: true };
    if (late?.graph === graph) return { ...late.layout, isSettled: true };
    return { ...last.current, isSettled: false };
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
    if (!hasSameShape(held.current, snapshot)) held.current = snapshot;
    return held.current;
  }, [snapshot]);
}

const hasSameShape = (a: GraphSnapshot, b: GraphSnapshot): boolean =>
  areEqual(a.nodes, b.nodes, keyOf) &&
  areEqual(a.edges, b.edges, (edge) => `${sourceKey(edge)} ${targetKey(edge)}`);

const areEqual = <One>(some: One[], others: One[], read: (one: One) => string): boolean =>
  some.length === others.length && some.every((one, place) => read(one) === read(others[place] as One));
