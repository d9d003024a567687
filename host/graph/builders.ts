import { compareLabels, getNodeKey } from '../../shared/graph';
import type { BookStorySource } from '../../shared/library/referenceMentions';
import type { GraphEdge, GraphNode, GraphSnapshot, LinkEntityType, LinkRecord } from '../../shared/records';
import { recordNodes } from './recordNodes';

/** The records of one project or one book. */
export interface GraphRecords extends BookStorySource {
  links: LinkRecord[];
}

export interface RecordRef {
  type: LinkEntityType;
  id: string;
}

/** Builds a graph of all items, notes and notes' parents, and of other records if linked or in `explicitNodes`. */
export function buildGraphSnapshot(
  records: GraphRecords,
  explicitNodes: readonly RecordRef[] = [],
): GraphSnapshot {
  const findNode = recordNodes(records);
  const nodes = new Map<string, GraphNode>();
  const show = (type: LinkEntityType, id: string): GraphNode | undefined => {
    const node = findNode(type, id);
    if (node) nodes.set(getNodeKey(type, id), node);
    return node;
  };

  const edges: GraphEdge[] = [];
  for (const { id, sourceType, sourceId, targetType, targetId, relation, label } of records.links) {
    if (!findNode(sourceType, sourceId) || !findNode(targetType, targetId)) continue;
    show(sourceType, sourceId);
    show(targetType, targetId);
    edges.push({ id, sourceType, sourceId, targetType, targetId, relation, label });
  }
  for (const { id } of records.items) show('item', id);
  for (const { type, id } of explicitNodes) show(type, id);

  const joined = new Set(edges.map(({ sourceId, targetId }) => getNodeKey(sourceId, targetId)));
  for (const { id, type, parentId } of records.documents) {
    if (type !== 'note') continue;
    show('document', id);
    if (!parentId || !show('document', parentId)) continue;
    if (joined.has(getNodeKey(id, parentId)) || joined.has(getNodeKey(parentId, id))) continue;
    joined.add(getNodeKey(id, parentId));
    edges.push({
      id: `note-parent:${id}:${parentId}`,
      sourceType: 'document',
      sourceId: id,
      targetType: 'document',
      targetId: parentId,
      relation: 'part_of',
      label: 'attached to',
    });
  }
  return { nodes: sortByLabel(nodes.values()), edges };
}

/** Nodes with equal labels keep their order. */
export const sortByLabel = (nodes: Iterable<GraphNode>): GraphNode[] =>
  [...nodes].sort((one, other) => compareLabels(one.label, other.label));
