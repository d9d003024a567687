/** Pan and zoom of the graph: fitting all of it into the canvas, zooming at a point and centring a node. */
import type { GraphNode } from '../../shared/records';
import { keyOf } from './filter';
import { type Bounds, type GraphView, readableGraphLabelOpacity, readableGraphScreenRadius } from './frame';
import type { GraphLayout, Point } from './layout';

export const GRAPH_ZOOM_MIN = 0.025;
export const GRAPH_ZOOM_MAX = 32;
/** The highest zoom for fitting the whole graph: a few nodes would otherwise be blown up. */
const GRAPH_INITIAL_MAX = 8;
export const DEFAULT_GRAPH_WIDTH = 1200;
export const DEFAULT_GRAPH_HEIGHT = 760;
/** The least zoom for centring a node, so that it is shown closer than when the whole graph is fitted. */
const CENTERING = { closerThanFit: 1.7, atLeast: 1.15 };

const clampZoom = (zoom: number) => Math.min(GRAPH_ZOOM_MAX, Math.max(GRAPH_ZOOM_MIN, zoom));

interface NodeGroup extends Bounds {
  degree: number;
  letters: number;
}

/** The largest zoom at which all nodes and their labels are on the canvas, with the graph in its middle. */
export function fitGraphViewport(
  nodes: readonly GraphNode[],
  positions: GraphLayout['positions'],
  degrees: GraphLayout['degrees'],
  width: number,
  height: number,
  purpose: 'all' | 'initial' = 'all',
): GraphView {
  // Nodes with the same degree and label length need the same space around their positions. Of thousands of nodes, only
  // the outermost of each such group have to be measured.
  const groups = new Map<string, NodeGroup>();
  for (const node of nodes) {
    const key = keyOf(node);
    const position = positions.get(key);
    if (!position) continue;
    const [degree, letters] = [degrees.get(key) ?? 0, Math.min(32, node.label.length)];
    const { x, y } = position;
    const look = `${degree} ${letters}`;
    const { minX = x, maxX = x, minY = y, maxY = y } = groups.get(look) ?? {};
    groups.set(look, {
      ...{ degree, letters, minX: Math.min(minX, x), maxX: Math.max(maxX, x) },
      ...{ minY: Math.min(minY, y), maxY: Math.max(maxY, y) },
    });
  }
  if (groups.size === 0 || width <= 0 || height <= 0) return { x: 0, y: 0, k: 1 };

  const extentsAt = (zoom: number) => {
    const hasLabels = readableGraphLabelOpacity(zoom, 'visible') >= 0.03;
    const extents = { left: Infinity, right: -Infinity, top: Infinity, bottom: -Infinity };
    for (const { degree, letters, minX, maxX, minY, maxY } of groups.values()) {
      const radius = readableGraphScreenRadius(degree, zoom, true) + 4;
      const halfWidth = Math.max(radius, hasLabels ? Math.min(0.8 * width, letters * 8) / 2 : 0);
      extents.left = Math.min(extents.left, minX * zoom - halfWidth);
      extents.right = Math.max(extents.right, maxX * zoom + halfWidth);
      extents.top = Math.min(extents.top, minY * zoom - radius);
      extents.bottom = Math.max(extents.bottom, maxY * zoom + radius + (hasLabels ? 28 : 0));
    }
    return extents;
  };

  const padding = Math.min(purpose === 'initial' ? 48 : 32, 0.1 * width, 0.1 * height);
  let fits = GRAPH_ZOOM_MIN;
  let tooLarge = GRAPH_INITIAL_MAX;
  for (let halving = 0; halving < 24; halving++) {
    const zoom = (fits + tooLarge) / 2;
    const { left, right, top, bottom } = extentsAt(zoom);
    if (right - left <= width - 2 * padding && bottom - top <= height - 2 * padding) fits = zoom;
    else tooLarge = zoom;
  }
  const { left, right, top, bottom } = extentsAt(fits);
  return { k: fits, x: width / 2 - (left + right) / 2, y: height / 2 - (top + bottom) / 2 };
}

/** Zooms in or out around the point (x, y) of the canvas, e.g. the pointer. */
export function zoomGraphAt(view: GraphView, factor: number, x: number, y: number): GraphView {
  const k = clampZoom(view.k * factor);
  const scale = k / view.k;
  return { k, x: x - (x - view.x) * scale, y: y - (y - view.y) * scale };
}

/** Centres a point of the graph. Zooms in if necessary, but never out: the author chose that zoom. */
export function centerGraphAt(
  view: GraphView,
  point: Point,
  fitZoom: number,
  canvas: { width: number; height: number },
): GraphView {
  const k = clampZoom(Math.max(view.k, fitZoom * CENTERING.closerThanFit, CENTERING.atLeast));
  return { k, x: canvas.width / 2 - k * point.x, y: canvas.height / 2 - k * point.y };
}
