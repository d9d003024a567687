// biome-ignore-all lint/style/noNonNullAssertion: the loops over flat arrays stay inside them
/**
 * Force-directed layout of the graph: linked nodes attract each other, all nodes repel each other, and they move in a
 * fixed number of ever smaller steps. Nothing is random: the same graph always gets the same layout.
 */
import { getNodeKey } from '../../shared/graph';
import type { GraphEdge, GraphNode } from '../../shared/records';

export interface Point {
  x: number;
  y: number;
}

export interface GraphLayout {
  positions: ReadonlyMap<string, Point>;
  /** How many edges each node has. */
  degrees: ReadonlyMap<string, number>;
}

interface LayoutFrame {
  targetWidth: number;
  targetHeight: number;
}

type LayoutNode = Pick<GraphNode, 'type' | 'id'>;
type LayoutEdge = Pick<GraphEdge, 'sourceType' | 'sourceId' | 'targetType' | 'targetId'>;

/** The graph with indexes instead of keys: typed arrays are copied to a worker much faster than strings. */
export interface GraphShape {
  degrees: Uint32Array;
  /** The indexes of the source and the target of each link, one pair after the other. */
  links: Uint32Array;
}

export interface Coordinates {
  x: Float64Array;
  y: Float64Array;
}

interface Bodies extends GraphShape, Coordinates {
  /** The radius of the initial layout. */
  spread: number;
}

const PADDING = 80;
const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5));
/** Larger graphs use `repelMany`. It takes half the time, but rounds a little differently than `repelFew`. */
const MANY_NODES = 800;

const clampRadius = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value));

/** A disc's radius for removing overlaps. How large it is drawn depends on the zoom: see `frame.ts`. */
const graphNodeRadius = (degree: number): number => clampRadius(3 + Math.sqrt(degree) * 1.8, 3, 14);

export function computeGraphLayout(
  nodes: readonly LayoutNode[],
  edges: readonly LayoutEdge[],
  frame: LayoutFrame,
): GraphLayout {
  const shape = readGraphShape(nodes, edges);
  return fitIntoFrame(nodes, shape, arrangeGraph(shape), frame);
}

export function readGraphShape(nodes: readonly LayoutNode[], edges: readonly LayoutEdge[]): GraphShape {
  const indexes = new Map(nodes.map(({ type, id }, index) => [getNodeKey(type, id), index]));
  const degrees = new Uint32Array(nodes.length);
  const links: number[] = [];
  for (const edge of edges) {
    const source = indexes.get(getNodeKey(edge.sourceType, edge.sourceId));
    const target = indexes.get(getNodeKey(edge.targetType, edge.targetId));
    if (source === undefined || target === undefined || source === target) continue;
    links.push(source, target);
    for (const end of [source, target]) degrees[end] = (degrees[end] ?? 0) + 1;
  }
  return { degrees, links: Uint32Array.from(links) };
}

/** The slow part of the layout. Large graphs run it in a worker. */
export function arrangeGraph(shape: GraphShape): Coordinates {
  const bodies = seed(shape);
  if (bodies.x.length > 1) {
    settle(bodies);
    removeOverlaps(bodies);
  }
  return { x: bodies.x, y: bodies.y };
}

/** The initial positions: a sunflower spiral, which spreads any number of nodes evenly. */
function seed(shape: GraphShape): Bodies {
  const count = shape.degrees.length;
  const spread = Math.max(40, 22 * Math.sqrt(count));
  const x = new Float64Array(count);
  const y = new Float64Array(count);
  for (let i = 0; i < count; i++) {
    const distance = spread * Math.sqrt((i + 0.5) / count);
    x[i] = Math.cos(i * GOLDEN_ANGLE) * distance;
    y[i] = Math.sin(i * GOLDEN_ANGLE) * distance;
  }
  return { ...shape, x, y, spread };
}

function settle(bodies: Bodies): void {
  const { x, y, spread } = bodies;
  const count = x.length;
  const ideal = Math.max(36, 0.85 * spread);
  const rounds = Math.min(120, 50 + 2 * count);
  const pushX = new Float64Array(count);
  const pushY = new Float64Array(count);
  const repel = count > MANY_NODES ? repelMany : repelFew;
  let limit = 0.35 * spread;
  const cooling = limit / (rounds + 1);
  for (let round = 0; round < rounds; round++) {
    pushX.fill(0);
    pushY.fill(0);
    repel(bodies, pushX, pushY, ideal * ideal);
    attract(bodies, pushX, pushY, ideal);
    for (let i = 0; i < count; i++) {
      const dx = pushX[i]! - 0.04 * x[i]!;
      const dy = pushY[i]! - 0.04 * y[i]!;
      const length = Math.sqrt(dx * dx + dy * dy) || 0.01;
      const step = Math.min(length, limit);
      x[i]! += (dx / length) * step;
      y[i]! += (dy / length) * step;
    }
    limit = Math.max(limit - cooling, 1);
  }
}

/** Nodes with more links than this attract their neighbours less and repel other such nodes more. */
const FEW_LINKS = 4;

/** The repulsion of each node. Between two nodes the smaller one counts, so only main characters move far apart. */
const repulsions = (degrees: Uint32Array): Float64Array =>
  Float64Array.from(degrees, (degree) => (degree === 0 ? 0.1 : Math.max(1, degree / FEW_LINKS)));

function repelFew(
  { x, y, degrees }: Bodies,
  pushX: Float64Array,
  pushY: Float64Array,
  idealSquared: number,
): void {
  const strengths = repulsions(degrees);
  for (let i = 0; i < x.length; i++)
    for (let j = i + 1; j < x.length; j++) {
      let dx = x[i]! - x[j]!;
      let dy = y[i]! - y[j]!;
      let distance = Math.sqrt(dx * dx + dy * dy);
      if (distance < 0.01) {
        dx = distance = 0.05;
        dy = 0;
      }
      const force = (Math.min(strengths[i]!, strengths[j]!) * idealSquared) / distance;
      pushX[i]! += (dx / distance) * force;
      pushY[i]! += (dy / distance) * force;
      pushX[j]! -= (dx / distance) * force;
      pushY[j]! -= (dy / distance) * force;
    }
}

/** A faster `repelFew` for large graphs: without the square root, and with only one write for the sums of node `i`. */
function repelMany(
  { x, y, degrees }: Bodies,
  pushX: Float64Array,
  pushY: Float64Array,
  idealSquared: number,
): void {
  const count = x.length;
  const strengths = repulsions(degrees);
  for (let i = 0; i < count; i++) {
    const xi = x[i]!;
    const yi = y[i]!;
    const strength = strengths[i]!;
    let sumX = 0;
    let sumY = 0;
    for (let j = i + 1; j < count; j++) {
      let dx = xi - x[j]!;
      let dy = yi - y[j]!;
      let squared = dx * dx + dy * dy;
      if (squared < 0.0001) {
        dx = 0.05;
        dy = 0;
        squared = 0.0025;
      }
      const pull = (Math.min(strength, strengths[j]!) * idealSquared) / squared;
      dx *= pull;
      dy *= pull;
      sumX += dx;
      sumY += dy;
      pushX[j]! -= dx;
      pushY[j]! -= dy;
    }
    pushX[i]! += sumX;
    pushY[i]! += sumY;
  }
}

function attract(
  { x, y, degrees, links }: Bodies,
  pushX: Float64Array,
  pushY: Float64Array,
  ideal: number,
): void {
  for (let link = 0; link < links.length; link += 2) {
    const a = links[link]!;
    const b = links[link + 1]!;
    const dx = x[a]! - x[b]!;
    const dy = y[a]! - y[b]!;
    const distance = Math.sqrt(dx * dx + dy * dy) || 0.01;
    // Well-connected nodes attract less: all chapters would otherwise lie in a ball around a main character.
    const busier = Math.max(degrees[a]!, degrees[b]!, FEW_LINKS);
    const force = (distance * distance * (FEW_LINKS / busier) ** 1.5) / ideal;
    pushX[a]! -= (dx / distance) * force;
    pushY[a]! -= (dy / distance) * force;
    pushX[b]! += (dx / distance) * force;
    pushY[b]! += (dy / distance) * force;
  }
}

function removeOverlaps({ x, y, degrees }: Bodies): void {
  const radii = Float64Array.from(degrees, graphNodeRadius);
  for (let pass = 0, hasMoved = true; pass < 8 && hasMoved; pass++) {
    hasMoved = false;
    for (let i = 0; i < x.length; i++)
      for (let j = i + 1; j < x.length; j++) {
        const dx = x[i]! - x[j]!;
        const dy = y[i]! - y[j]!;
        const apart = (radii[i]! + radii[j]!) * 2.5 + 12;
        const squared = dx * dx + dy * dy;
        if (squared >= apart * apart) continue;
        const distance = Math.sqrt(squared);
        const push = (apart - distance) / 2;
        const unitX = distance === 0 ? 1 : dx / distance;
        const unitY = distance === 0 ? 0 : dy / distance;
        x[i]! += unitX * push;
        y[i]! += unitY * push;
        x[j]! -= unitX * push;
        y[j]! -= unitY * push;
        hasMoved = true;
      }
  }
}

export function fitIntoFrame(
  nodes: readonly LayoutNode[],
  { degrees }: GraphShape,
  { x, y }: Coordinates,
  { targetWidth, targetHeight }: LayoutFrame,
): GraphLayout {
  const keys = nodes.map(({ type, id }) => getNodeKey(type, id));
  const [left, right] = extent(x);
  const [top, bottom] = extent(y);
  const scale = Math.min(
    (targetWidth - 2 * PADDING) / Math.max(right - left, 1),
    (targetHeight - 2 * PADDING) / Math.max(bottom - top, 1),
  );
  const scaled = (i: number): Point => ({
    x: (x[i]! - (left + right) / 2) * scale + targetWidth / 2,
    y: (y[i]! - (top + bottom) / 2) * scale + targetHeight / 2,
  });
  return {
    positions: new Map(keys.map((key, i) => [key, scaled(i)])),
    degrees: new Map(keys.map((key, i) => [key, degrees[i] ?? 0])),
  };
}

function extent(values: Float64Array): [min: number, max: number] {
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  for (const value of values) {
    if (value < min) min = value;
    if (value > max) max = value;
  }
  return [min, max];
}
