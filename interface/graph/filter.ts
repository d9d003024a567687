/** Filters and searches the graph that was loaded, and finds the neighbours of a node. */
import { compareLabels, GRAPH_ENTITY_TYPES, getNodeKey } from '../../shared/graph';
import type { GraphEdge, GraphEntityType, GraphNode, GraphSnapshot } from '../../shared/records';
import { foldText } from '../../shared/text/fold';

export { GRAPH_ENTITY_TYPES };
/**
 * The same array under a second name: by default, every type is enabled.
 */
export const DEFAULT_GRAPH_ENTITY_TYPES = GRAPH_ENTITY_TYPES;

/**
 * One edge as seen from the node that was asked about. A loop has that node as its neighbour too.
 */
export interface GraphNodeConnection {
  edge: GraphEdge;
  /** The node at the edge's other end. */
  neighbor: GraphNode;
  neighborKey: string;
  /** Which end of the edge is the node that the connections were requested for. */
  direction: 'source' | 'target';
}

/**
 * The type is part of the key, so records of different types may share an id. Positions,
 * selections and sets of nodes all use this form, as do the two functions for an edge's ends.
 */
export const keyOf = ({ type, id }: Pick<GraphNode, 'type' | 'id'>): string => getNodeKey(type, id);
export const sourceKey = (edge: GraphEdge): string => getNodeKey(edge.sourceType, edge.sourceId);
export const targetKey = (edge: GraphEdge): string => getNodeKey(edge.targetType, edge.targetId);

export const filterGraphSnapshotByTypes = (
  { nodes, edges }: GraphSnapshot,
  enabledTypes: ReadonlySet<GraphEntityType>,
): GraphSnapshot => {
  // Edges are checked against the nodes that were kept, not against the types. An edge whose end
  // is missing from `nodes` is therefore dropped even if its type is enabled.
  const kept = nodes.filter(({ type }) => enabledTypes.has(type));
  return { nodes: kept, edges: edgesBetween(edges, new Set(kept.map(keyOf))) };
};

export const filterGraphSnapshotByKeys = (
  { nodes, edges }: GraphSnapshot,
  visibleKeys: ReadonlySet<string>,
): GraphSnapshot => {
  // `visibleKeys` may contain keys without a node, since neighbourhoods are collected from edges
  // alone. Building the set again from `kept` stops edges from leading to such keys.
  const kept = nodes.filter((node) => visibleKeys.has(keyOf(node)));
  return { nodes: kept, edges: edgesBetween(edges, new Set(kept.map(keyOf))) };
};

const edgesBetween = (edges: GraphEdge[], keys: ReadonlySet<string>) =>
  edges.filter((edge) => keys.has(sourceKey(edge)) && keys.has(targetKey(edge)));

/** The keys of each node's neighbours, whatever the direction of the edge. */
export function collectNeighbors(edges: readonly GraphEdge[]): Map<string, Set<string>> {
  const neighbors = new Map<string, Set<string>>();
  // A set for each node, so that several edges between the same two nodes count as one neighbour.
  const join = (from: string, to: string) => {
    const known = neighbors.get(from);
    if (known) known.add(to);
    else neighbors.set(from, new Set([to]));
  };
  // Each edge is entered from both ends. A loop makes a node its own neighbour.
  for (const edge of edges) {
    join(sourceKey(edge), targetKey(edge));
    join(targetKey(edge), sourceKey(edge));
  }
  return neighbors;
}

/** The keys of a node and its neighbours, or null if `nodeKey` is null. */
export function collectClosestKeys(edges: readonly GraphEdge[], nodeKey: string | null): Set<string> | null {
  if (nodeKey === null) return null;
  const keys = new Set([nodeKey]);
  for (const edge of edges) {
    const [source, target] = [sourceKey(edge), targetKey(edge)];
    // One comparison per end is enough: for a loop, the target is `nodeKey` itself, which is in
    // the set already.
    if (source === nodeKey) keys.add(target);
    else if (target === nodeKey) keys.add(source);
  }
  return keys;
}

/** The keys of the start node and of all nodes that are at most `depth` edges away from it. */
export function collectGraphNeighborhoodKeys(
  edges: readonly GraphEdge[],
  startKey: string,
  depth: number,
): Set<string> {
  // A breadth-first search: each round goes one edge further, starting only from the nodes that
  // the last round found.
  const neighbors = collectNeighbors(edges);
  const reached = new Set([startKey]);
  let frontier = [startKey];
  // A depth of 2.7 gives two rounds, and one below 1 gives none, so that only the start is
  // returned. An empty frontier ends the search early, because no further round could find
  // anything.
  for (let step = 1; step <= Math.floor(depth) && frontier.length > 0; step++) {
    const next = new Set(frontier.flatMap((key) => [...(neighbors.get(key) ?? [])]));
    // Leaving out what was reached before keeps cycles and loops from being walked again.
    frontier = [...next].filter((key) => !reached.has(key));
    for (const key of frontier) reached.add(key);
  }
  return reached;
}

export function findGraphSearchMatches(nodes: readonly GraphNode[], query: string): GraphNode[] {
  // Query and node text go through the same folding, so "PILOT" finds "Pilot". A query of spaces
  // finds nothing rather than everything.
  const wanted = foldText(query.trim());
  if (!wanted) return [];
  // `filter` returns a new array, so sorting it in place leaves the caller's nodes in their order.
  return nodes.filter((node) => searchText(node).includes(wanted)).sort(byLabel);
}

/**
 * All fields form one text, so a query can run from one into the next: "ada pilot" finds the label
 * "Ada" with the subtitle "Pilot".
 */
function searchText({ label, subtitle = '', books = [] }: GraphNode): string {
  const places = books.map(({ title, projectName }) => `${title} ${projectName}`);
  return foldText([label, subtitle, ...places].join(' '));
}

const byLabel = (a: GraphNode, b: GraphNode) => compareLabels(a.label, b.label);

export function getGraphNodeConnections(
  { nodes, edges }: GraphSnapshot,
  nodeKey: string,
): GraphNodeConnection[] {
  const nodesByKey = new Map(nodes.map((node) => [keyOf(node), node]));
  return edges
    .flatMap((edge): GraphNodeConnection[] => {
      const ends = [sourceKey(edge), targetKey(edge)] as const;
      // The source is tested first, so a loop gives one connection, with direction "source",
      // instead of two.
      const direction = ends[0] === nodeKey ? 'source' : ends[1] === nodeKey ? 'target' : null;
      if (!direction) return [];
      const neighborKey = direction === 'source' ? ends[1] : ends[0];
      const neighbor = nodesByKey.get(neighborKey);
      // An edge whose other end isn't among the given nodes is skipped, because there would be no
      // label to show or sort by.
      return neighbor ? [{ edge, neighbor, neighborKey, direction }] : [];
    })
    .sort((a, b) => byLabel(a.neighbor, b.neighbor));
}

/** "part_of" reads "Part of". */
export function humanizeRelation(relation: string): string {
  // Trimming comes before the capital, so a leading underscore doesn't take the place of the first
  // letter. "__" becomes an empty string.
  const words = relation.replaceAll('_', ' ').trim();
  return words.charAt(0).toLocaleUpperCase() + words.slice(1);
}
