import type { GraphEdge, GraphEntityType, GraphNode } from '../../shared/records';

/** A node whose id is its name. */
export const node = (
  id: string,
  type: GraphEntityType = 'character',
  more?: Partial<GraphNode>,
): GraphNode => ({
  id,
  type,
  label: id,
  color: '#000',
  ...more,
});

/** An edge between characters, or between "type:id" and "type:id". */
export function edge(source: string, target: string, more?: Partial<GraphEdge>): GraphEdge {
  const end = (key: string) => {
    const [type, id] = key.includes(':') ? key.split(':') : ['character', key];
    return { type: type as GraphEntityType, id: id ?? '' };
  };
  const [from, to] = [end(source), end(target)];
  return {
    id: `${source}>${target}`,
    sourceType: from.type,
    sourceId: from.id,
    targetType: to.type,
    targetId: to.id,
    relation: 'related',
    label: null,
    ...more,
  };
}
