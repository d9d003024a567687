/** Finds the drop target of an entry that is dragged in the navigation menu. Coordinates are pixels in the window. */
import type { NavDropPosition } from './navLayout';

export interface NavDropTarget {
  /** The row that the entry is dropped at. */
  key: string;
  position: NavDropPosition;
}

export interface NavRow {
  key: string;
  /** The nesting depth: 0 at the top level. */
  depth: number;
  element: Pick<Element, 'getBoundingClientRect'>;
}

type Rect = Pick<DOMRect, 'top' | 'bottom' | 'left' | 'height'>;

const ROW_PADDING_PX = 8;
const INDENT_PX = 16;
/** An entry dropped further right than this, from the start of a row's content, is nested in that row. */
const NEST_COLUMN_OFFSET_PX = 18;
/** An entry dropped up to this far below a row can still be nested in it. */
const NEST_EXTENSION_PX = 24;

const nestColumnX = ({ left }: Pick<Rect, 'left'>, depth: number): number =>
  left + ROW_PADDING_PX + INDENT_PX * depth + NEST_COLUMN_OFFSET_PX;

const rowRectOverlapsClientY = ({ top, bottom }: Pick<Rect, 'top' | 'bottom'>, clientY: number) =>
  top <= clientY && clientY <= bottom;

const isNestExtensionZone = (clientY: number, clientX: number, rect: Rect, depth: number): boolean =>
  clientX >= nestColumnX(rect, depth) && clientY > rect.bottom && clientY <= rect.bottom + NEST_EXTENSION_PX;

function resolveDropPosition(clientY: number, clientX: number, rect: Rect, depth: number): NavDropPosition {
  if (clientX >= nestColumnX(rect, depth)) return 'child';
  return (clientY - rect.top) / Math.max(rect.height, 1) < 0.5 ? 'before' : 'after';
}

/** The distance of the drop indicator line from the row's left edge. */
export const dropIndicatorInset = (depth: number, position: NavDropPosition): number =>
  ROW_PADDING_PX + INDENT_PX * (position === 'child' ? depth + 1 : depth);

export function findNavDropTargetAt(
  clientY: number,
  clientX: number,
  rows: Iterable<NavRow>,
  draggingKey: string | null,
): NavDropTarget | null {
  if (draggingKey === null) return null;
  const others = [...rows]
    .filter(({ key }) => key !== draggingKey)
    .map(({ key, depth, element }) => ({ key, depth, rect: element.getBoundingClientRect() }))
    .sort((a, b) => a.rect.top - b.rect.top);
  const [first] = others;
  const last = others.at(-1);
  if (!first || !last) return null;

  const over = others.find(({ rect }) => rowRectOverlapsClientY(rect, clientY));
  if (over) return { key: over.key, position: resolveDropPosition(clientY, clientX, over.rect, over.depth) };
  const above = others.find(({ rect, depth }) => isNestExtensionZone(clientY, clientX, rect, depth));
  if (above) return { key: above.key, position: 'child' };
  if (clientY < first.rect.top) return { key: first.key, position: 'before' };

  const at = others.findIndex(({ rect }, index) => {
    const next = others[index + 1];
    return next && clientY > rect.bottom && clientY < next.rect.top;
  });
  const upper = others[at] ?? last;
  const lower = others[at + 1];
  if (clientX >= nestColumnX(upper.rect, upper.depth)) return { key: upper.key, position: 'child' };
  if (at < 0 || !lower || clientY < (upper.rect.bottom + lower.rect.top) / 2)
    return { key: upper.key, position: 'after' };
  return { key: lower.key, position: 'before' };
}
