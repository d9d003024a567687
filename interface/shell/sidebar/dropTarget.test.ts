import { expect, test } from 'vitest';
import { findNavDropTargetAt, type NavRow } from './dropTarget';

// As in the application, rows are 36 px high with gaps of 4 px, and nested rows are indented by 24 px.
const row = (key: string, top: number, depth = 0): NavRow => {
  const left = 12 + 24 * depth;
  return { key, depth, element: { getBoundingClientRect: () => new Rect(left, top) as DOMRect } };
};
class Rect {
  readonly height = 36;
  readonly bottom: number;
  constructor(
    readonly left: number,
    readonly top: number,
  ) {
    this.bottom = top + this.height;
  }
}
const rows = [
  row('home', 60),
  row('books', 100),
  row('characters', 140, 1),
  row('notes', 180),
  row('library', 260),
];

test.each([
  // over a row: its left edge reorders, the rest of it nests
  ['books', 'before', 20, 105],
  ['books', 'after', 37, 130],
  ['books', 'child', 38, 105],
  ['characters', 'after', 77, 170],
  ['characters', 'child', 78, 145],
  // above the first row, below the last one
  ['home', 'before', 200, 10],
  ['library', 'after', 20, 400],
  ['library', 'child', 100, 400],
  // in the gap between two rows, from 216 to 260
  ['notes', 'after', 20, 230],
  ['library', 'before', 20, 245],
  ['notes', 'child', 100, 230],
  ['notes', 'child', 100, 250],
])('%s, %s at %i, %i', (key, position, x, y) =>
  expect(findNavDropTargetAt(y, x, rows, 'elsewhere')).toEqual({ key, position }),
);

test('the dragged row is not a drop target', () => {
  expect(findNavDropTargetAt(70, 20, rows, 'home')).toEqual({ key: 'books', position: 'before' });
  expect(findNavDropTargetAt(70, 20, [row('home', 60)], 'home')).toBeNull();
  expect(findNavDropTargetAt(70, 20, rows, null)).toBeNull();
});
