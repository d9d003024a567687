/**
 * Computes one frame of the graph: which edges, discs and labels are visible at the current pan and zoom, with their
 * sizes and opacities. It runs again and again during panning, zooming and dragging, so it must be fast.
 */
import type { GraphEdge, GraphNode } from '../../shared/records';
import { keyOf, sourceKey, targetKey } from './filter';
import type { Point } from './layout';

/** Pan and zoom: a point of the layout is drawn at (x + k * point.x, y + k * point.y). */
export interface GraphView extends Point {
  k: number;
}

type LabelTier = 'selected' | 'hover' | 'nearby' | 'hub' | 'visible';

/** Sizes in pixels of the canvas. */
interface GraphLabelMetrics {
  main: number;
  subtitle: number;
  charWidth: number;
  lineHeight: number;
  strokeWidth: number;
}

interface GraphLabel {
  key: string;
  text: string;
  /** The middle of the text's baseline. */
  screenX: number;
  screenY: number;
  fontWeight: 600 | 400;
  subtitle?: string;
}

interface GraphLabelCandidate extends GraphLabel {
  /** The baseline of a label that is above its node, because there is no room below. */
  aboveY?: number;
  priority: number;
  tierOpacity: number;
}

export interface PlacedGraphLabel extends GraphLabel {
  opacity: number;
  fontSize: number;
  subtitleFontSize?: number;
}

export interface GraphFrameNode extends Point {
  key: string;
  node: GraphNode;
  /** x and y as written into SVG paths. */
  pathPoint: string;
  worldRadius: number;
  fillOpacity: number;
  showHalo: boolean;
}

export interface GraphFrame {
  edgePath: string;
  edgeHighlightPath: string;
  referenceEdgePath: string;
  referenceEdgeHighlightPath: string;
  edgeStrokeWidth: number;
  edgeHighlightStrokeWidth: number;
  edgeOpacity: number;
  edgeHighlightOpacity: number;
  nodes: GraphFrameNode[];
  labels: PlacedGraphLabel[];
  labelMetrics: GraphLabelMetrics;
}

interface LabelSizes {
  minCssPx: number;
  maxCssPx: number;
}

export interface GraphFrameInput {
  nodes: readonly GraphNode[];
  edges: readonly GraphEdge[];
  positions: ReadonlyMap<string, Point>;
  degrees: ReadonlyMap<string, number>;
  view: GraphView;
  canvasWidth: number;
  canvasHeight: number;
  /** The canvas's height on the screen, if it differs from `canvasHeight`. */
  displayHeightPx?: number;
  labelSizeOptions: LabelSizes;
  /** The node whose edges and neighbours are highlighted: hovered, focused by the keyboard, or else `focusedKey`. */
  activeKey: string | null;
  /** The selected node, or else one that another page asked to show, or else the first search match. */
  focusedKey: string | null;
  /** The active node and its neighbours. */
  neighborKeys: ReadonlySet<string> | null;
  hubKeys: ReadonlySet<string>;
}

const LABEL_FONT_SIZE = 11;
const LABEL_OFFSET_PX = 8;
const LABEL_PAD = 3;
/** Labels are drawn this much below their computed position: they would otherwise touch the disc and its ring. */
export const LABEL_DROP_PX = 7;
const HUB_PERCENT = 0.08;
const ALWAYS_KEEP_PRIORITY = 900;
const VIEWPORT_MARGIN = 48;
const FAINTEST_LABEL = 0.03;
/** The lowest opacity at which a label can be read. */
const READABLE_LABEL = 0.6;
const READABLE_EDGE = { opacity: 0.4, width: 1 };
/** Labels avoid covering discs only up to this number: with more, there is no free space left. */
const MAX_AVOIDED_DISCS = 300;
/** More edges than this are drawn fainter than `READABLE_EDGE`: together they would look like one grey area. */
const MAX_READABLE_EDGES = 200;

/** Rises from 0 at zoom `start` to 1 at zoom `end`. */
const zoomRamp = (zoom: number, start: number, end: number): number =>
  Math.min(1, Math.max(0, (zoom - start) / (end - start)));

type ZoomBand = 'galaxy' | 'cluster' | 'navigation' | 'reading' | 'detail';

function getZoomBand(zoom: number): ZoomBand {
  if (zoom < 0.5) return 'galaxy';
  if (zoom < 1) return 'cluster';
  if (zoom < 1.7) return 'navigation';
  return zoom < 3 ? 'reading' : 'detail';
}

function readableGraphLodVisuals(zoom: number) {
  const detail = zoomRamp(zoom, 0.35, 2.4);
  return {
    band: getZoomBand(zoom),
    edgeWidth: 0.45 + 0.55 * detail,
    edgeHighlightWidth: 1.5 + 0.5 * detail,
    edgeOpacity: 0.1 + 0.24 * detail,
    edgeOpacityWhileActive: 0.06 + 0.06 * detail,
    unrelatedFillOpacity: 0.6,
  };
}

const readableGraphNodeRadius = (degree: number): number =>
  degree === 0 ? 4 : Math.min(10, 5 + Math.sqrt(degree) * 1.3);

/** A disc's radius in pixels. When the author zooms out, discs shrink less than the distances between them. */
export function readableGraphScreenRadius(degree: number, zoom: number, emphasized: boolean): number {
  const scaled = readableGraphNodeRadius(degree) * (0.22 + 0.78 * zoomRamp(zoom, 0.05, 2));
  const radius = Math.min(10, Math.max(1.25, scaled));
  return emphasized ? Math.min(12, radius * 1.18) : radius;
}

export function readableGraphLabelOpacity(zoom: number, tier: LabelTier): number {
  if (tier === 'nearby') return zoomRamp(zoom, 0.4, 0.9);
  if (tier === 'hub') return zoomRamp(zoom, 0.6, 1.1);
  return tier === 'visible' ? zoomRamp(zoom, 0.85, 1.8) : 1;
}

function computeGraphLabelMetrics(
  _zoom: number,
  displayHeightPx: number,
  canvasHeight: number,
  { minCssPx, maxCssPx }: LabelSizes,
): GraphLabelMetrics {
  const scale = Math.max(displayHeightPx / canvasHeight, 0.05);
  const desired = Math.min(minCssPx, maxCssPx);
  const main = desired / scale;
  return {
    main,
    subtitle: (desired * 0.82) / scale,
    charWidth: main * 0.56,
    lineHeight: main * 1.35,
    strokeWidth: Math.max(0.8, main * 0.08),
  };
}

export interface Bounds {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
}

/** The visible area and a margin around it, in coordinates of the layout. */
function getViewportBounds({ x, y, k }: GraphView, width: number, height: number): Bounds {
  const margin = VIEWPORT_MARGIN;
  const more = (0.1 * margin) / Math.max(k, 0.05);
  return {
    minX: (-x - margin) / k - more,
    minY: (-y - margin) / k - more,
    maxX: (width - x + margin) / k + more,
    maxY: (height - y + margin) / k + more,
  };
}

const isInViewport = (x: number, y: number, radius: number, bounds: Bounds): boolean =>
  x + radius >= bounds.minX &&
  x - radius <= bounds.maxX &&
  y + radius >= bounds.minY &&
  y - radius <= bounds.maxY;

/** Liang-Barsky clipping: cuts the segment at each side of the viewport, and returns whether a part is left. */
function segmentIntersectsViewport(x1: number, y1: number, x2: number, y2: number, bounds: Bounds): boolean {
  if (isInViewport(x1, y1, 0, bounds) || isInViewport(x2, y2, 0, bounds)) return true;
  let from = 0;
  let to = 1;
  const cut = (direction: number, distance: number): boolean => {
    if (direction === 0) return distance >= 0;
    const at = distance / direction;
    if (direction < 0) from = Math.max(from, at);
    else to = Math.min(to, at);
    return from <= to;
  };
  return (
    cut(x1 - x2, x1 - bounds.minX) &&
    cut(x2 - x1, bounds.maxX - x1) &&
    cut(y1 - y2, y1 - bounds.minY) &&
    cut(y2 - y1, bounds.maxY - y1)
  );
}

/** Shortens a label after the last word that fits, or within a word if too little of the label would be left. */
export function truncateLabel(label: string, maxLength: number): string {
  if (label.length <= maxLength) return label;
  const start = label.slice(0, maxLength - 1);
  const end = Math.max(start.lastIndexOf(' '), start.lastIndexOf('-'), start.lastIndexOf('\u00b7'));
  const isLongEnough = end >= Math.floor(maxLength * 0.45);
  return `${isLongEnough ? start.slice(0, end) : start.trimEnd()}…`;
}

interface LabelBox {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

const textWidth = (text: string, subtitle: string | undefined, { charWidth }: GraphLabelMetrics): number =>
  Math.max(text.length * charWidth, (subtitle?.length ?? 0) * charWidth * 0.85);

function labelRect(
  screenX: number,
  screenY: number,
  text: string,
  metrics: GraphLabelMetrics,
  subtitle?: string,
): LabelBox {
  const { lineHeight } = metrics;
  const halfWidth = textWidth(text, subtitle, metrics) / 2 + LABEL_PAD;
  const top = screenY - 0.8 * lineHeight;
  return {
    left: screenX - halfWidth,
    right: screenX + halfWidth,
    top,
    bottom: top + (subtitle ? 2 * lineHeight + 2 : lineHeight),
  };
}

const rectsOverlap = (a: LabelBox, b: LabelBox): boolean =>
  a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;

function placeLabelsWithoutCollision(
  candidates: readonly GraphLabelCandidate[],
  metrics: GraphLabelMetrics,
  { maxLabels, discs = [] }: { maxLabels: number; discs?: readonly LabelBox[] },
): PlacedGraphLabel[] {
  const placed: PlacedGraphLabel[] = [];
  const boxes: LabelBox[] = [];
  const isClear = (box: LabelBox, of: readonly LabelBox[]) => !of.some((other) => rectsOverlap(box, other));
  for (const candidate of candidates.toSorted((a, b) => b.priority - a.priority)) {
    const { priority, tierOpacity, aboveY, ...label } = candidate;
    if (tierOpacity < FAINTEST_LABEL) continue;
    if (placed.length >= maxLabels && priority < ALWAYS_KEEP_PRIORITY) continue;
    const boxAt = (screenY: number) => labelRect(label.screenX, screenY, label.text, metrics, label.subtitle);
    const free = [label.screenY, aboveY ?? label.screenY].filter((y) => isClear(boxAt(y), boxes));
    // Labels never overlap each other, but one may cover a disc if there is no free space above its own disc either.
    const screenY = free.find((y) => isClear(boxAt(y), discs)) ?? free.find((y) => y === label.screenY);
    if (screenY === undefined) continue;
    boxes.push(boxAt(screenY));
    placed.push({
      ...label,
      screenY,
      opacity: tierOpacity,
      fontSize: metrics.main,
      ...(label.subtitle && { subtitleFontSize: metrics.subtitle }),
    });
  }
  return placed;
}

/** The nodes with the most edges. When the author zooms in, their labels appear first. */
export function computeHubKeys(degrees: ReadonlyMap<string, number>): Set<string> {
  if (degrees.size === 0) return new Set();
  const sorted = [...degrees].sort(([, a], [, b]) => b - a);
  return new Set(sorted.slice(0, Math.max(1, Math.ceil(sorted.length * HUB_PERCENT))).map(([key]) => key));
}

export const getSemanticGraphTheme = () => ({
  canvas: 'rgb(var(--ink-950))',
  edge: 'rgb(var(--slate-400))',
  edgeStrong: 'rgb(var(--slate-200))',
  label: 'rgb(var(--slate-100))',
  labelDim: 'rgb(var(--slate-400))',
});

/** The node's books, e.g. "Ebb / Flood +1" for three. `workspaceLabel` comes first if all books share the record. */
export function graphNodeBookLabel(node: GraphNode, workspaceLabel: string): string {
  const titles = (node.books ?? []).map(({ title }) => title);
  const more = titles.length > 2 ? ` +${titles.length - 2}` : '';
  const text = titles.slice(0, 2).join(' / ') + more;
  if (!text) return workspaceLabel;
  const isShared = node.type !== 'reference' && node.manuscriptId === null;
  return isShared ? `${workspaceLabel} · ${text}` : text;
}

/** Caches the result for each object. Nodes, edges and points stay the same objects during pan and zoom. */
function memoize<Source extends object, Result>(compute: (source: Source) => Result) {
  const cache = new WeakMap<Source, Result>();
  return (source: Source): Result => {
    const result = cache.get(source) ?? compute(source);
    cache.set(source, result);
    return result;
  };
}

const keysOfNodes = memoize((nodes: readonly GraphNode[]) =>
  nodes.map((node) => ({ node, key: keyOf(node) })),
);
const endsOfEdges = memoize((edges: readonly GraphEdge[]) =>
  edges.map((edge) => ({
    source: sourceKey(edge),
    target: targetKey(edge),
    isMention: edge.kind === 'reference-mention',
  })),
);
/** A point in an SVG path. Rounding to thousandths is invisible at every zoom and halves the length of the paths. */
const toPathPoint = memoize(({ x, y }: Point) => `${+x.toFixed(3)},${+y.toFixed(3)}`);

export function buildGraphFrame(input: GraphFrameInput): GraphFrame {
  const { view, activeKey, canvasWidth, canvasHeight } = input;
  const visuals = readableGraphLodVisuals(view.k);
  const labelMetrics = computeGraphLabelMetrics(
    view.k,
    input.displayHeightPx ?? canvasHeight,
    canvasHeight,
    input.labelSizeOptions,
  );
  const bounds = getViewportBounds(view, canvasWidth, canvasHeight);
  const nodes = frameNodes(input, bounds, visuals.unrelatedFillOpacity);
  const candidates = nodes.flatMap((node) => labelCandidate(node, input, labelMetrics) ?? []);
  const maxLabels = view.k >= 3 ? 60 : 48;
  const discs = nodes.length <= MAX_AVOIDED_DISCS ? nodes.map((node) => discRect(node, view)) : [];
  const edgeOpacity = activeKey ? visuals.edgeOpacityWhileActive : visuals.edgeOpacity;
  const edgeStrength = Math.min(1, Math.sqrt(MAX_READABLE_EDGES / input.edges.length));
  return {
    ...edgePaths(input, bounds),
    edgeStrokeWidth: Math.max(visuals.edgeWidth, edgeStrength * READABLE_EDGE.width) / view.k,
    edgeHighlightStrokeWidth: visuals.edgeHighlightWidth / view.k,
    edgeOpacity: Math.max(edgeOpacity, edgeStrength * READABLE_EDGE.opacity),
    edgeHighlightOpacity: 0.85,
    nodes,
    labels: placeLabelsWithoutCollision(candidates, labelMetrics, { maxLabels, discs }).filter(
      ({ screenX }) => screenX >= -40 && screenX <= canvasWidth + 40,
    ),
    labelMetrics,
  };
}

function discRect({ x, y, worldRadius }: GraphFrameNode, view: GraphView): LabelBox {
  const radius = worldRadius * view.k;
  const [left, top] = [view.x + x * view.k - radius, view.y + y * view.k - radius - LABEL_DROP_PX];
  return { left, right: left + 2 * radius, top, bottom: top + 2 * radius };
}

type EdgePaths = Pick<
  GraphFrame,
  'edgePath' | 'edgeHighlightPath' | 'referenceEdgePath' | 'referenceEdgeHighlightPath'
>;

function edgePaths(
  { edges, positions, degrees, view, activeKey }: GraphFrameInput,
  bounds: Bounds,
): EdgePaths {
  const paths = {
    edgePath: '',
    edgeHighlightPath: '',
    referenceEdgePath: '',
    referenceEdgeHighlightPath: '',
  };
  const radius = (key: string) => readableGraphScreenRadius(degrees.get(key) ?? 0, view.k, false) / view.k;
  for (const { source, target, isMention } of endsOfEdges(edges)) {
    const from = positions.get(source);
    const to = positions.get(target);
    if (!from || !to) continue;
    const isDrawn =
      segmentIntersectsViewport(from.x, from.y, to.x, to.y, bounds) ||
      isInViewport(from.x, from.y, radius(source), bounds) ||
      isInViewport(to.x, to.y, radius(target), bounds);
    if (!isDrawn) continue;
    const command = `M${toPathPoint(from)}L${toPathPoint(to)}`;
    const isHighlighted = activeKey !== null && (source === activeKey || target === activeKey);
    if (isMention) paths[isHighlighted ? 'referenceEdgeHighlightPath' : 'referenceEdgePath'] += command;
    else paths[isHighlighted ? 'edgeHighlightPath' : 'edgePath'] += command;
  }
  return paths;
}

const isEmphasized = (key: string, { activeKey, focusedKey }: GraphFrameInput) =>
  key === activeKey || key === focusedKey;

const isRelated = (key: string, input: GraphFrameInput) =>
  input.activeKey === null || isEmphasized(key, input) || input.neighborKeys?.has(key) === true;

function frameNodes(input: GraphFrameInput, bounds: Bounds, unrelatedOpacity: number): GraphFrameNode[] {
  const { positions, degrees, view } = input;
  const drawn: GraphFrameNode[] = [];
  for (const { key, node } of keysOfNodes(input.nodes)) {
    const position = positions.get(key);
    if (!position) continue;
    const { x, y } = position;
    const showHalo = isEmphasized(key, input);
    const worldRadius = readableGraphScreenRadius(degrees.get(key) ?? 0, view.k, showHalo) / view.k;
    if (!isInViewport(x, y, worldRadius, bounds)) continue;
    const fillOpacity = isRelated(key, input) ? 1 : unrelatedOpacity;
    drawn.push({ key, node, x, y, pathPoint: toPathPoint(position), worldRadius, fillOpacity, showHalo });
  }
  return drawn;
}

/** In pixels. Within this distance of its centre, a disc reacts to the pointer even if it is drawn smaller. */
const MIN_HIT_RADIUS = 5;

/** Hit test: the key of the disc at a point of the canvas, or of the nearest one where several overlap. */
export function findNodeAt(
  { nodes, positions, degrees, view }: Pick<GraphFrameInput, 'nodes' | 'positions' | 'degrees' | 'view'>,
  { x, y }: Point,
): string | null {
  let found: string | null = null;
  let nearest = Number.POSITIVE_INFINITY;
  for (const { key } of keysOfNodes(nodes)) {
    const position = positions.get(key);
    if (!position) continue;
    const distance = Math.hypot(view.x + position.x * view.k - x, view.y + position.y * view.k - y);
    const reach = Math.max(readableGraphScreenRadius(degrees.get(key) ?? 0, view.k, false), MIN_HIT_RADIUS);
    if (distance > reach || distance >= nearest) continue;
    found = key;
    nearest = distance;
  }
  return found;
}

function rank(key: string, input: GraphFrameInput): { tier: LabelTier; priority: number } {
  const degree = input.degrees.get(key) ?? 0;
  if (key === input.focusedKey) return { tier: 'selected', priority: 1000 };
  if (key === input.activeKey) return { tier: 'hover', priority: ALWAYS_KEEP_PRIORITY };
  if (input.neighborKeys?.has(key)) return { tier: 'nearby', priority: 700 + degree };
  if (getZoomBand(input.view.k) !== 'galaxy' && input.hubKeys.has(key))
    return { tier: 'hub', priority: 500 + degree };
  return { tier: 'visible', priority: 100 + degree };
}

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value));

function labelCandidate(
  { key, node, x, y, worldRadius, showHalo }: GraphFrameNode,
  input: GraphFrameInput,
  metrics: GraphLabelMetrics,
): GraphLabelCandidate | null {
  const { view, canvasWidth, canvasHeight } = input;
  const { tier, priority } = rank(key, input);
  const opacity = readableGraphLabelOpacity(view.k, tier);
  const centreX = view.x + x * view.k;
  const centreY = view.y + y * view.k;
  const isOnCanvas = centreX >= 0 && centreX <= canvasWidth && centreY >= 0 && centreY <= canvasHeight;
  if (opacity < FAINTEST_LABEL || !isOnCanvas) return null;

  const longest = showHalo ? 96 : view.k >= 2.5 ? 48 : 32;
  const limit = Math.max(8, Math.min(longest, Math.floor((canvasWidth * 0.8) / metrics.charWidth)));
  const text = truncateLabel(node.label, limit);
  const hasSubtitle = key === input.focusedKey && getZoomBand(view.k) === 'detail' && node.subtitle;
  const subtitle = hasSubtitle ? truncateLabel(hasSubtitle, limit) : undefined;
  const halfWidth = textWidth(text, subtitle, metrics) / 2 + LABEL_PAD;
  const baseline = centreY + worldRadius * view.k + (LABEL_OFFSET_PX * metrics.main) / LABEL_FONT_SIZE;
  const lowest = canvasHeight - 8 - (subtitle ? metrics.lineHeight : 0);
  return {
    key,
    text,
    screenX: clamp(centreX, halfWidth + 8, canvasWidth - halfWidth - 8),
    screenY: clamp(baseline, metrics.main + 8, lowest),
    ...(!subtitle && { aboveY: centreY - worldRadius * view.k - metrics.lineHeight / 4 - LABEL_DROP_PX - 2 }),
    priority,
    tierOpacity: Math.max(isRelated(key, input) ? opacity : opacity * 0.65, READABLE_LABEL),
    fontWeight: showHalo ? 600 : 400,
    ...(subtitle && { subtitle }),
  };
}
