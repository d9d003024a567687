import { useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { GraphNode } from '../../shared/records';
import type { GraphView } from './frame';
import type { Point } from './layout';
import type { ShownLayout } from './useGraphLayout';
import {
  centerGraphAt,
  DEFAULT_GRAPH_HEIGHT,
  DEFAULT_GRAPH_WIDTH,
  fitGraphViewport,
  zoomGraphAt,
} from './view';

interface Camera {
  view: GraphView;
  /** The zoom at which the whole graph was last fitted into the canvas. */
  fitZoom: number;
  width: number;
  height: number;
  isMeasured: boolean;
}

const UNMEASURED: Camera = {
  view: { x: 0, y: 0, k: 1 },
  fitZoom: 1,
  width: DEFAULT_GRAPH_WIDTH,
  height: DEFAULT_GRAPH_HEIGHT,
  isMeasured: false,
};

const NOTHING_DRAGGED: ReadonlyMap<string, Point> = new Map();

interface GraphViewInput {
  nodes: readonly GraphNode[];
  layout: ShownLayout;
  pendingCenterKey: string | null;
  onCentered(): void;
  coveredTop: number;
}

/** Pan and zoom of the graph, and the positions of dragged nodes. Every new layout resets both. */
export function useGraphView({ nodes, layout, pendingCenterKey, onCentered, coveredTop }: GraphViewInput) {
  const [camera, setCamera] = useState(UNMEASURED);
  const [dragged, setDragged] = useState(NOTHING_DRAGGED);
  const { positions: layoutPositions, degrees, isSettled } = layout;
  const { width, height, isMeasured } = camera;
  const positions = useMemo(
    () => (dragged.size === 0 ? layoutPositions : new Map([...layoutPositions, ...dragged])),
    [layoutPositions, dragged],
  );

  const area = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = area.current;
    if (!element) return;
    const measure = () => {
      const { clientWidth, clientHeight } = element;
      if (clientWidth > 0 && clientHeight > 0) setCamera((last) => resized(last, clientWidth, clientHeight));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  const fit = (points: ReadonlyMap<string, Point>, purpose: 'all' | 'initial') => {
    const { x, y, k } = fitGraphViewport(nodes, points, degrees, width, height - coveredTop, purpose);
    setCamera((last) => ({ ...last, view: { x, y: y + coveredTop, k }, fitZoom: k }));
  };
  const startOver = useEffectEvent((points: ReadonlyMap<string, Point>) => {
    setDragged(NOTHING_DRAGGED);
    fit(points, 'initial');
  });
  useLayoutEffect(() => {
    if (isMeasured) startOver(layoutPositions);
  }, [layoutPositions, isMeasured]);

  // The effect that centres a node must follow the one that fits the graph, which would undo the centring.
  const center = useEffectEvent((key: string) => {
    const point = positions.get(key);
    if (!point) return;
    setCamera((last) => ({ ...last, view: centerGraphAt(last.view, point, last.fitZoom, last) }));
    onCentered();
  });
  useLayoutEffect(() => {
    if (isMeasured && isSettled && pendingCenterKey && layoutPositions.has(pendingCenterKey))
      center(pendingCenterKey);
  }, [layoutPositions, isMeasured, isSettled, pendingCenterKey]);

  return {
    area,
    view: camera.view,
    width,
    height,
    positions,
    moveTo: (x: number, y: number) => setCamera((last) => ({ ...last, view: { ...last.view, x, y } })),
    zoom: (factor: number, x = width / 2, y = height / 2) =>
      setCamera((last) => ({ ...last, view: zoomGraphAt(last.view, factor, x, y) })),
    /** Brings all nodes into view, dragged ones where they are now. */
    reset: () => fit(positions, 'all'),
    drag: (key: string, point: Point) => setDragged((last) => new Map(last).set(key, point)),
  };
}

/** Resizes the canvas and keeps the same point of the graph in its centre. */
function resized(camera: Camera, width: number, height: number): Camera {
  if (camera.isMeasured && camera.width === width && camera.height === height) return camera;
  const { x, y, k } = camera.view;
  const view = { x: x + (width - camera.width) / 2, y: y + (height - camera.height) / 2, k };
  return { ...camera, view, width, height, isMeasured: true };
}
