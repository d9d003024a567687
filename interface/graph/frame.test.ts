import { describe, expect, test } from 'vitest';
import { collectNeighbors } from './filter';
import {
  buildGraphFrame,
  computeHubKeys,
  type GraphFrameInput,
  graphNodeBookLabel,
  truncateLabel,
} from './frame';
import type { Point } from './layout';
import { edge, node } from './testGraph';

/** The frame of a graph with characters at the given positions, on a canvas of 1000 by 600. */
function frame(places: Record<string, [x: number, y: number]>, input: Partial<GraphFrameInput> = {}) {
  const nodes = input.nodes ?? Object.keys(places).map((name) => node(name));
  const positions = new Map<string, Point>(
    Object.entries(places).map(([name, [x, y]]) => [`character:${name}`, { x, y }]),
  );
  const edges = input.edges ?? [];
  // Degrees are the sizes of these sets, so repeated edges between two nodes would count once.
  const neighbors = collectNeighbors(edges);
  // Needed before the call, because the neighbour keys are derived from it. `...input` comes last
  // there, so a test can still override any derived value.
  const activeKey = input.activeKey ?? null;
  return buildGraphFrame({
    nodes,
    edges,
    positions,
    degrees: new Map([...positions.keys()].map((key) => [key, neighbors.get(key)?.size ?? 0])),
    view: { x: 0, y: 0, k: 1 },
    canvasWidth: 1000,
    canvasHeight: 600,
    labelSizeOptions: { minCssPx: 14, maxCssPx: 18 },
    activeKey,
    focusedKey: null,
    neighborKeys: activeKey ? new Set([activeKey, ...(neighbors.get(activeKey) ?? [])]) : null,
    hubKeys: new Set(),
    ...input,
  });
}
const texts = ({ labels }: ReturnType<typeof frame>) => labels.map(({ text }) => text);

describe('labels', () => {
  test('of ordinary nodes come with the zoom; the selected node always has one', () => {
    const places = { Ada: [100, 100], Bram: [300, 200] } as Record<string, [number, number]>;
    const at = (k: number, focusedKey: string | null = null) =>
      frame(places, { view: { x: 0, y: 0, k }, focusedKey });
    // Ordinary labels fade in from zoom 0.85 to 1.8. At 0.5 the ramp gives 0 and they are left
    // out; at 0.9 it gives about 0.05, which is raised to the readable minimum of 0.6.
    expect(texts(at(0.5))).toEqual([]);
    // A label that appears while zooming in is readable at once.
    expect(at(0.9).labels).toMatchObject([{ opacity: 0.6 }, { opacity: 0.6 }]);
    // The selected node doesn't depend on the ramp, so it keeps its label at a zoom where Ada's is
    // gone.
    expect(at(0.1, 'character:Bram').labels).toMatchObject([{ text: 'Bram', opacity: 1, fontWeight: 600 }]);
    expect(at(1.8).labels).toMatchObject([{ opacity: 1 }, { opacity: 1 }]);
  });

  test('are at most 60, never overlap, and the selected and active ones are among them', () => {
    // At zoom 3 the nodes are 96 pixels apart across and 60 down, so that the limit decides how
    // many labels appear, not collisions.
    const places = Object.fromEntries(
      Array.from({ length: 90 }, (_, i): [string, [number, number]] => [
        `n${i}`,
        [20 + (i % 10) * 32, 10 + Math.floor(i / 10) * 20],
      ]),
    );
    const keys = { activeKey: 'character:n88', focusedKey: 'character:n89' };
    const shown = texts(frame(places, { view: { x: 0, y: 0, k: 3 }, ...keys }));
    expect(shown).toHaveLength(60);
    // The selected and active nodes are last in the input but have the highest priorities, so they
    // are placed first, in this order.
    expect(shown.slice(0, 2)).toEqual(['n89', 'n88']);
    // Below its disc, Bram's label would overlap Ada's; above it, it would cover Ada's disc. With
    // neither place left, it is dropped.
    expect(texts(frame({ Ada: [100, 100], Bram: [110, 105] }, { view: { x: 0, y: 0, k: 2 } }))).toEqual([
      'Ada',
    ]);
  });

  test('stand above their discs where they would cover another disc below', () => {
    // On the canvas the discs are at (200, 200) and (240, 216). Marguerite's label reaches about
    // 42 pixels to each side, so below its disc it would cover Cass.
    const { labels } = frame({ Marguerite: [100, 100], Cass: [120, 108] }, { view: { x: 0, y: 0, k: 2 } });
    expect(labels.map(({ text, screenY }) => [text, screenY < 200])).toEqual([
      ['Marguerite', true],
      ['Cass', false],
    ]);
  });

  test('stay inside the canvas, and a node outside it has none', () => {
    const { labels, nodes } = frame(
      { Marguerite: [498, 100], Outside: [510, 200] },
      { view: { x: 0, y: 0, k: 2 } },
    );
    // The second node is at x = 1020, beyond the edge of the canvas but within the margin of 48 in
    // which discs are still drawn.
    expect(nodes).toHaveLength(2);
    expect(labels).toHaveLength(1);
    // Centred on its disc, the label would run out of the canvas. It is moved left by half its
    // width, the padding of 3 and the distance of 8 from the edge.
    expect(labels[0]?.screenX).toBeCloseTo(1000 - 8 - 3 - ('Marguerite'.length * 7.84) / 2);
  });

  test.each([
    ['short enough', 'short enough'],
    ['The lamp that nobody had lit for years', 'The lamp that nobody had lit…'],
    ['A Supercalifragilisticexpialidocious', 'A Supercalifragilisticexpialido…'],
  ])('"%s" is cut to "%s"', (text, cut) => {
    // The first 31 characters are considered, which leaves room for the ellipsis. A cut at a word
    // needs a break at position 14 or later: the second text has one at 28, the third only at 1,
    // so it is cut within the word.
    expect(truncateLabel(text, 32)).toBe(cut);
  });
});

test('edges are drawn when they cross the canvas, in the path of their kind', () => {
  // Left and Right are both outside, but the line between them crosses the canvas. The line from
  // Above to Far passes over it, and the one from Left to Above misses its corner.
  const places = { Left: [-200, 300], Right: [1300, 300], Above: [0, -600], Far: [1300, -200] };
  const edges = [
    edge('Left', 'Right'),
    edge('Above', 'Far'),
    edge('Left', 'Above', { kind: 'reference-mention' }),
    edge('Left', 'Nobody'),
  ];
  const drawn = frame(places as never, { edges });
  expect(drawn.edgePath).toBe('M-200,300L1300,300');
  expect(drawn.referenceEdgePath).toBe('');
  // With Above moved onto the canvas, its two edges become visible. They go into the highlight
  // paths because it is the active node, while the edge between Left and Right stays in the
  // ordinary one.
  const active = frame({ ...places, Above: [300, 100] } as never, { edges, activeKey: 'character:Above' });
  expect(active.edgePath).toBe('M-200,300L1300,300');
  expect(active.edgeHighlightPath).toBe('M300,100L1300,-200');
  expect(active.referenceEdgeHighlightPath).toBe('M-200,300L300,100');
});

test('what is unrelated to the active node steps back', () => {
  const places = { Ada: [100, 100], Bram: [300, 200], Cass: [500, 300] } as never;
  const { nodes, labels } = frame(places, {
    edges: [edge('Ada', 'Bram')],
    activeKey: 'character:Ada',
    view: { x: 0, y: 0, k: 1.8 },
  });
  expect(nodes.map(({ fillOpacity, showHalo }) => [fillOpacity, showHalo])).toEqual([
    [1, true],
    [1, false],
    [0.6, false],
  ]);
  // At zoom 1.8 ordinary labels have full opacity, so 0.65 is purely the factor for unrelated
  // nodes. The order is that of priority: active, neighbour, others.
  expect(labels.map(({ text, opacity }) => [text, opacity])).toEqual([
    ['Ada', 1],
    ['Bram', 1],
    ['Cass', 0.65],
  ]);
});

test('one node in twelve is a hub, the best connected first', () => {
  const degrees = new Map(Array.from({ length: 13 }, (_, i) => [`n${i}`, i % 7]));
  // 8 percent of 13 is 1.04, rounded up to two hubs. n5 and n12 both have degree 5, and the one
  // that comes first in the map wins.
  expect([...computeHubKeys(degrees)]).toEqual(['n6', 'n5']);
  expect(computeHubKeys(new Map()).size).toBe(0);
});

test('a node is placed by its books', () => {
  const books = ['Ebb', 'Flood', 'Slack'].map((title) => ({
    id: title,
    title,
    projectId: '',
    projectName: '',
  }));
  const place = (count: number, manuscriptId: string | null) =>
    graphNodeBookLabel(node('', 'character', { manuscriptId, books: books.slice(0, count) }), 'Workspace');
  // Without a manuscript of its own, the record belongs to the whole workspace, so that name comes
  // first. Two titles are written out and the third is only counted.
  expect(place(3, null)).toBe('Workspace · Ebb / Flood +1');
  expect(place(1, 'Ebb')).toBe('Ebb');
  expect(place(0, null)).toBe('Workspace');
});
