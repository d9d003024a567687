/** Page numbers (folios) and margins of printed pages. */

import type { PrintLayout } from '../books/bookMatter';
import { toRoman } from '../books/bookStructure';

const WITHOUT_FOLIO: readonly PrintLayout[] = ['blank', 'title', 'full_page_image'];

export const shouldSuppressFolio = ({
  layout,
  isOpener,
}: {
  layout: PrintLayout;
  isOpener: boolean;
}): boolean => WITHOUT_FOLIO.includes(layout) || (isOpener && (layout === 'chapter' || layout === 'part'));

export const toRomanNumeral = (value: number): string => toRoman(value).toLowerCase();

/** Returns the CSS padding of a page, wider on the side where the book is bound: on the left of a "recto" page. */
export function getMirroredPrintPadding(
  basePadding: string,
  side: 'recto' | 'verso',
  gutterExtraIn = 0.12,
): string {
  const sides = basePadding.trim().split(/\s+/);
  const [top = '', right = top, bottom = top, left = right] = sides;
  if (sides.length > 4 || sides.length === 3) return basePadding;
  const widen = (length: string) => addGutter(length, gutterExtraIn);
  return side === 'recto'
    ? [top, right, bottom, widen(left)].join(' ')
    : [top, widen(right), bottom, left].join(' ');
}

const POINTS_PER_INCH = 72;

function addGutter(length: string, inches: number): string {
  const [, value, unit] = /^(\d+|\d*\.\d+)(in|pt)$/.exec(length) ?? [];
  if (!value) return length;
  const sum = Number(value) + (unit === 'pt' ? inches * POINTS_PER_INCH : inches);
  return `${Number(sum.toFixed(3))}${unit}`;
}
