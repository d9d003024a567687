/*
 * Lays further nodes and edges over a finished graph snapshot without changing the snapshot passed
 * in. The reference layer draws library entries, follows the mentions in their HTML to records of
 * the same book, and borrows nodes for those records from a second, link-free build when the base
 * lacks them. The tag layer joins tags to nodes that are already there, so it has to run after the
 * other layers. Both find nodes by a key of type and id.
 */
import { getNodeKey, graphEntityColors } from '../../shared/graph';
import { referenceMentionTargets } from '../../shared/library/referenceHtml';
import { type BookStorySource, resolveReferenceMention } from '../../shared/library/referenceMentions';
import { referenceDisplayTitle } from '../../shared/library/referenceText';
import type {
  GraphEdge,
  GraphNode,
  GraphSnapshot,
  ReferenceBookRecord,
  ReferenceEntryRecord,
  TagAssignmentRecord,
  TagRecord,
} from '../../shared/records';
import { buildGraphSnapshot, type RecordRef, sortByLabel } from './builders';

export type ReferenceGraphEntry = Pick<ReferenceEntryRecord, 'id' | 'title' | 'content' | 'contentFormat'>;

const LONGEST_LABEL = 80;

/** Adds the reference library's entries for one book, and the records that their texts mention. */
export function addReferenceGraphLayer(
  base: GraphSnapshot,
  entries: readonly ReferenceGraphEntry[],
  scope: { projectId: string; manuscriptId: string },
  story: BookStorySource,
): GraphSnapshot {
  if (!entries.length) return base; // saves sorting all nodes again, as most books have no entries
  // Keyed by type and id, so that a record which is both in the base and mentioned stays one node.
  const nodes = new Map(base.nodes.map((node) => [getNodeKey(node.type, node.id), node]));
  const edges = [...base.edges];
  // Gathered over all entries: two entries that mention the same character give two edges but ask
  // for one node.
  const mentioned = new Map<string, RecordRef>();
  for (const entry of entries) {
    nodes.set(getNodeKey('reference', entry.id), referenceNode(entry));
    for (const [key, target] of mentionsOf(entry, scope, story)) {
      mentioned.set(key, target);
      edges.push(mentionEdge(entry.id, target));
    }
  }
  // Built for its nodes alone, hence without links. Its edges are not read.
  const mentionGraph = buildGraphSnapshot({ ...story, links: [] }, [...mentioned.values()]);
  for (const node of mentionGraph.nodes) {
    const key = getNodeKey(node.type, node.id);
    // A node of the base wins over the newly built one, and nodes that no entry mentions are left
    // out.
    if (mentioned.has(key) && !nodes.has(key)) nodes.set(key, node);
  }
  return { nodes: sortByLabel(nodes.values()), edges };
}

function referenceNode(entry: ReferenceGraphEntry): GraphNode {
  // Line breaks and runs of white space become single spaces before the length is measured.
  const title = referenceDisplayTitle(entry).replace(/\s+/g, ' ').trim();
  const label = title.length > LONGEST_LABEL ? `${title.slice(0, LONGEST_LABEL - 1)}...` : title;
  return { id: entry.id, type: 'reference', label, color: graphEntityColors.reference };
}

/** The records of the book that an entry mentions, each once. */
function mentionsOf(
  { content, contentFormat }: ReferenceGraphEntry,
  scope: { projectId: string; manuscriptId: string },
  story: BookStorySource,
): Map<string, RecordRef> {
  // Mentions are looked for in HTML content alone. Entries in another format still get a node, but
  // no edges.
  const targets = contentFormat === 'html' ? referenceMentionTargets(content) : [];
  // Targets in another book or project, or that the story cannot resolve, are dropped. An edge to
  // one of them could end at a record that is not in the graph.
  const ofBook = targets.filter(
    (target) =>
      target.projectId === scope.projectId &&
      target.manuscriptId === scope.manuscriptId &&
      resolveReferenceMention(story, target),
  );
  return new Map(
    ofBook.map(({ entityType: type, entityId: id }) => [getNodeKey(type, id), { type, id }] as const),
  );
}

/**
 * The id depends on nothing but the two ends, so the same mention met in two books has the same
 * id, and the workspace graph keeps it once.
 */
const mentionEdge = (referenceId: string, { type, id }: RecordRef): GraphEdge => ({
  id: `reference-mention:${JSON.stringify([referenceId, type, id])}`,
  sourceType: 'reference',
  sourceId: referenceId,
  targetType: type,
  targetId: id,
  relation: 'mentions',
  label: null,
  kind: 'reference-mention',
});

/** Adds the tags, connected with the nodes that have them. With `bookScoped`, tags that no node has are left out. */
export function addTagGraphLayer<Graph extends GraphSnapshot>(
  graph: Graph,
  tags: readonly TagRecord[],
  assignments: readonly TagAssignmentRecord[],
  bookScoped = false,
): Graph {
  const nodes = new Map(graph.nodes.map((node) => [getNodeKey(node.type, node.id), node]));
  // Each tag starts with no books, so a tag without assignments ends with an empty list.
  const booksOfTags = new Map(tags.map(({ id }) => [id, new Map<string, ReferenceBookRecord>()]));
  const edges = [...graph.edges];
  const used = new Set<string>();
  for (const { tagId, entityType, entityId } of assignments) {
    const target = nodes.get(getNodeKey(entityType, entityId));
    const books = booksOfTags.get(tagId);
    // Passes over assignments to records outside this graph, such as those of other books under a
    // filter, and to tags that are not in `tags`.
    if (!target || !books) continue;
    used.add(tagId);
    // A tag belongs to the books of all nodes that carry it: nodes in A and in A and B give A, B.
    // Nodes of a snapshot without book lists add nothing.
    for (const book of target.books ?? []) if (!books.has(book.id)) books.set(book.id, book);
    edges.push({
      id: `tag-assignment:${JSON.stringify([tagId, entityType, entityId])}`,
      sourceType: 'tag',
      sourceId: tagId,
      targetType: target.type,
      targetId: entityId,
      relation: 'tagged',
      label: null,
      kind: 'tag-assignment',
    });
  }
  const tagNodes = tags
    .filter(({ id }) => used.has(id) || !bookScoped)
    .map(
      ({ id, name, colorKey }): GraphNode => ({
        id,
        type: 'tag',
        label: name,
        color: graphEntityColors.tag,
        tagColorKey: colorKey,
        manuscriptId: null,
        books: [...(booksOfTags.get(id)?.values() ?? [])],
      }),
    );
  // The spread keeps the further fields of the snapshot, such as the `books` of a workspace graph.
  // Tags follow the other nodes and are not sorted in.
  return { ...graph, nodes: [...graph.nodes, ...tagNodes], edges };
}
