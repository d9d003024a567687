/*
 * Counts how many edge ends touch each node, then takes the busiest node, the unconnected ones and
 * the average from those counts.
 */
import type { GraphSnapshot } from '../../../shared/records';

interface GraphStats {
  totalNodes: number;
  totalConnections: number;
  mostConnectedLabel: string | null;
  orphanNodes: number;
  averageConnectionsPerNode: number;
}

/** Null if the graph is missing or empty. */
export function computeGraphStats(snapshot: GraphSnapshot | null): GraphStats | null {
  if (!snapshot || snapshot.nodes.length === 0) return null;
  const { nodes, edges } = snapshot;
  const degrees = new Map<string, number>();
  // Both ends of an edge count, so an edge from a node to itself adds two.
  for (const id of edges.flatMap(({ sourceId, targetId }) => [sourceId, targetId]))
    degrees.set(id, (degrees.get(id) ?? 0) + 1);
  let most: [id: string, degree: number] | null = null;
  // Only a strictly higher degree replaces the leader, so the first one met wins a tie.
  for (const entry of degrees) if (!most || entry[1] > most[1]) most = entry;
  return {
    totalNodes: nodes.length,
    totalConnections: edges.length,
    mostConnectedLabel: nodes.find(({ id }) => id === most?.[0])?.label ?? null,
    orphanNodes: nodes.filter(({ id }) => !degrees.has(id)).length,
    averageConnectionsPerNode: Math.round((2 * edges.length) / nodes.length),
  };
}
