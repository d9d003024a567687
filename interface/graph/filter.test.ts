/*
 * Checks the filters, the search and the connections of a node on one small shared graph. The
 * graph contains the awkward cases on purpose: a loop, two edges between the same nodes, and an
 * edge to a node that doesn't exist. Expected nodes are compared as labels joined by spaces, so
 * their order matters too.
 */
import { expect, test } from 'vitest';
import type { GraphEntityType } from '../../shared/records';
import {
  collectGraphNeighborhoodKeys,
  filterGraphSnapshotByKeys,
  filterGraphSnapshotByTypes,
  findGraphSearchMatches,
  getGraphNodeConnections,
  humanizeRelation,
} from './filter';
import { edge, node } from './testGraph';

const book = { id: 'b', title: 'Low Water', projectId: 'p', projectName: 'Orrinmere' };
/**
 * Names without a type stand for characters. Ada, Bram, Cass and Dell form a chain, so each
 * further step from Ada reaches one more of them.
 */
const graph = {
  nodes: [
    node('Ada', 'character', { subtitle: 'Pilot' }),
    node('Bram'),
    node('Cass', 'character', { books: [book] }),
    node('Dell'),
    node('Ώρα', 'character'),
    node('Moor', 'location'),
  ],
  edges: [
    edge('Ada', 'Bram'),
    edge('Bram', 'Cass'),
    edge('Cass', 'Dell'),
    edge('location:Moor', 'Ada'),
    edge('Ada', 'location:Moor', { id: 'again' }),
    edge('Ada', 'Ada'),
    edge('Ada', 'tag:gone'),
  ],
};
const labels = (nodes: { label: string }[]) => nodes.map(({ label }) => label).join(' ');

test('a hidden type takes its edges along', () => {
  const shown = (...types: GraphEntityType[]) => filterGraphSnapshotByTypes(graph, new Set(types));
  expect(shown()).toEqual({ nodes: [], edges: [] });
  // Both edges with Moor go because locations are hidden, and the edge to `tag:gone` goes because
  // no node has that key.
  expect(shown('character').edges.map(({ id }) => id)).toEqual([
    'Ada>Bram',
    'Bram>Cass',
    'Cass>Dell',
    'Ada>Ada',
  ]);
});

test.each([
  [-1, 'Ada'],
  [0, 'Ada'],
  [1, 'Ada Bram Moor'],
  [2.7, 'Ada Bram Cass Moor'],
  [3, 'Ada Bram Cass Dell Moor'],
])('%d steps from Ada reach %s', (depth, reached) => {
  // A negative depth reaches only the start, and 2.7 counts as 2. The labels come in the order of
  // the graph's nodes, not by distance, which is why Moor is last.
  const keys = collectGraphNeighborhoodKeys(graph.edges, 'character:Ada', depth);
  expect(labels(filterGraphSnapshotByKeys(graph, keys).nodes)).toBe(reached);
});

test.each([
  ['   ', ''],
  ['PILOT', 'Ada'],
  ['low water', 'Cass'],
  ['orrinmere', 'Cass'],
  ['ώρα', 'Ώρα'],
  ['a', 'Ada Bram Cass'],
])('a search for "%s" finds "%s"', (query, found) => {
  expect(labels(findGraphSearchMatches(graph.nodes, query))).toBe(found);
});

test('connections name the other end, a loop once, and nothing that is not shown', () => {
  const connections = getGraphNodeConnections(graph, 'character:Ada');
  // Sorted by the neighbour's label. The two edges with Moor tie and keep their order in the
  // graph, so the one that ends at Ada comes first.
  expect(connections.map(({ neighborKey, direction }) => `${neighborKey} ${direction}`)).toEqual([
    'character:Ada source',
    'character:Bram source',
    'location:Moor target',
    'location:Moor source',
  ]);
});

test('relations read as words', () => {
  expect(['part_of', 'related', '__'].map(humanizeRelation)).toEqual(['Part of', 'Related', '']);
});
