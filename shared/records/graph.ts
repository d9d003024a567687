/*
 * Describes a graph of records as flat lists of nodes and edges. An edge names each of its ends by
 * type and id, since a node is identified by both. Besides the linkable entities, references and
 * tags can be nodes, and `relation` is free text.
 */
import type { DocumentType, LinkEntityType, TagColorKey } from './enumerations';
import type { ReferenceBookRecord } from './references';

export type GraphEntityType = LinkEntityType | 'reference' | 'tag';

export interface GraphNode {
  id: string;
  type: GraphEntityType;
  label: string;
  subtitle?: string;
  color: string;
  projectId?: string;
  manuscriptId?: string | null;
  documentType?: DocumentType;
  books?: ReferenceBookRecord[];
  tagColorKey?: TagColorKey;
}

export interface GraphEdge {
  id: string;
  sourceType: GraphEntityType;
  sourceId: string;
  targetType: GraphEntityType;
  targetId: string;
  relation: string;
  label: string | null;
  kind?: 'reference-mention' | 'tag-assignment';
}

export interface GraphSnapshot {
  nodes: GraphNode[];
  edges: GraphEdge[];
}

export interface WorkspaceGraphSnapshot extends GraphSnapshot {
  books: ReferenceBookRecord[];
}
