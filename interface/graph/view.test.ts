import { expect, test } from 'vitest';
import { node } from './testGraph';
import { centerGraphAt, fitGraphViewport, zoomGraphAt } from './view';

const fit = (...places: [x: number, y: number][]) => {
  const nodes = places.map((_, i) => node(`${i}`));
  const positions = new Map(places.map(([x, y], i) => [`character:${i}`, { x, y }]));
  return fitGraphViewport(nodes, positions, new Map(), 1000, 600, 'initial');
};

test('a fit shows the whole graph in the middle, neither blown up nor smaller than can be seen', () => {
  expect(fit()).toEqual({ x: 0, y: 0, k: 1 });
  const one = fit([600, 380]);
  expect(one.k).toBeCloseTo(8, 4);
  expect(one.x + one.k * 600).toBeCloseTo(500);
  expect(fit([0, 0], [100_000, 0]).k).toBeCloseTo(0.025, 5);
  const { x, y, k } = fit([0, 0], [2000, 500]);
  expect([x, x + 2000 * k].map(Math.round)).toEqual([1000 - Math.round(x + 2000 * k), 1000 - Math.round(x)]);
  expect(x).toBeGreaterThan(48);
  expect(y + 500 * k).toBeLessThan(600 - 48);
});

test('zooming keeps the point under the pointer, and ends at its limits', () => {
  const view = { x: 40, y: -20, k: 1 };
  expect(zoomGraphAt(view, 2, 140, 80)).toEqual({ x: -60, y: -120, k: 2 });
  expect(zoomGraphAt(view, 1000, 140, 80)).toEqual({ k: 32, x: 140 - 100 * 32, y: 80 - 100 * 32 });
  expect(zoomGraphAt(view, 0, 0, 0).k).toBe(0.025);
});

test('centring comes nearer than the fit, and never steps back', () => {
  const canvas = { width: 1000, height: 600 };
  const centred = (k: number, fitZoom: number) =>
    centerGraphAt({ x: 0, y: 0, k }, { x: 100, y: 50 }, fitZoom, canvas);
  expect(centred(0.5, 0.5)).toEqual({ k: 1.15, x: 500 - 115, y: 300 - 57.5 });
  expect([centred(1, 1).k, centred(5, 1).k, centred(1, 30).k]).toEqual([1.7, 5, 32]);
});
