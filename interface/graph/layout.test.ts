/*
 * Checks the layout through `computeGraphLayout` alone, so its inner steps can change as long as
 * the results keep these properties. The tests go from tiny graphs with exact positions, over the
 * counting of degrees, to larger graphs where only average distances, bounds and repeatability are
 * compared. All of them share one frame of 1200 by 760, from which the expected coordinates
 * follow.
 */
import { expect, test } from 'vitest';
import type { GraphEdge, GraphNode } from '../../shared/records';
import { computeGraphLayout, type GraphLayout } from './layout';
import { edge, node } from './testGraph';

const lay = (nodes: GraphNode[], edges: GraphEdge[] = []) =>
  computeGraphLayout(nodes, edges, { targetWidth: 1200, targetHeight: 760 });
const people = (count: number) => Array.from({ length: count }, (_, i) => node(`p${i}`));
/**
 * A missing node gives NaN, which fails every greater-than or less-than assertion instead of
 * passing unnoticed.
 */
const distance = ({ positions }: GraphLayout, one: string, other: string) => {
  const [a, b] = [positions.get(`character:${one}`), positions.get(`character:${other}`)];
  return a && b ? Math.hypot(a.x - b.x, a.y - b.y) : Number.NaN;
};

test('one node stands in the middle, two at opposite edges of the frame', () => {
  expect(lay([]).positions.size).toBe(0);
  expect([...lay([node('Ada')]).positions.values()]).toEqual([{ x: 600, y: 380 }]);
  // The direction between the two nodes decides which side of the frame limits the scale. So
  // either x reaches 80 and 1120 or y reaches 80 and 680, which is the frame less its padding of
  // 80.
  for (const edges of [[], [edge('Ada', 'Bram')]]) {
    const ends = [...lay([node('Ada'), node('Bram')], edges).positions.values()];
    const [xs, ys] = [ends.map(({ x }) => Math.round(x)), ends.map(({ y }) => Math.round(y))];
    expect(
      xs.sort((a, b) => a - b).join() === '80,1120' || ys.sort((a, b) => a - b).join() === '80,680',
    ).toBe(true);
  }
});

test('degrees count parallel edges, and neither loops nor edges to what is not shown', () => {
  const edges = [edge('Ada', 'Bram'), edge('Bram', 'Ada'), edge('Ada', 'Ada'), edge('Ada', 'location:Moor')];
  expect([...lay([node('Ada'), node('Bram'), node('Cass')], edges).degrees.values()]).toEqual([2, 2, 0]);
});

// The graph of 900 nodes uses `repelMany`, the other one `repelFew`.
test.each([60, 900])(
  'of %i nodes the linked ones stand together, inside the frame, every time alike',
  (count) => {
    // Linking each node to the one six places on makes six separate chains. With 60 nodes, p0 is
    // compared with p31, which lies in the next chain because 31 leaves a remainder of 1.
    const groups = 6;
    const edges = Array.from({ length: count - groups }, (_, i) => edge(`p${i}`, `p${i + groups}`));
    const layout = lay(people(count), edges);
    const linked = edges.map(({ sourceId, targetId }) => distance(layout, sourceId, targetId));
    const strangers = edges.map(({ sourceId }, i) =>
      distance(layout, sourceId, `p${(i + count / 2 + 1) % count}`),
    );
    const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
    expect(mean(linked) * 3).toBeLessThan(mean(strangers));
    for (const { x, y } of layout.positions.values()) {
      // From the middle, 600 - 80 leaves 520 sideways and 380 - 80 leaves 300 up and down. The
      // thousandth absorbs rounding.
      expect(Math.abs(x - 600)).toBeLessThanOrEqual(520.001);
      expect(Math.abs(y - 380)).toBeLessThanOrEqual(300.001);
    }
    expect(lay(people(count), edges)).toEqual(layout);
  },
);

test('people whom all chapters name have room around them and between them', () => {
  const heroes = ['Ada', 'Bram', 'Cass'];
  // Each hero ends up with 88 links and each chapter with 3, so only the heroes exceed
  // `FEW_LINKS`.
  const chapters = Array.from({ length: 88 }, (_, i) => node(`p${i}`));
  const edges = chapters.flatMap(({ id }) => heroes.map((hero) => edge(id, hero)));
  const strangers = Array.from({ length: 60 }, (_, i) => node(`s${i}`));
  const layout = lay([...chapters, ...heroes.map((hero) => node(hero)), ...strangers], edges);
  const xs = chapters.map(({ id }) => layout.positions.get(`character:${id}`)?.x ?? 0);
  expect(Math.max(...xs) - Math.min(...xs)).toBeGreaterThan(300);
  expect(distance(layout, 'Ada', 'Bram')).toBeGreaterThan(30);
});
