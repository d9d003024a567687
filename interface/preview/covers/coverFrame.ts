import type { BookCoverRole } from '../../../shared/records';

/** The parts of an unfolded cover, from left to right. */
export const COVER_SPREAD_ORDER: readonly BookCoverRole[] = ['back', 'spine', 'front'];

export { type BookCoverPaths, getBookCoverPaths } from '../../../shared/publication/previewBook';

export type BookCoverSize = 'xs' | 'sm' | 'md' | 'lg';

/** The largest size of a cover, in pixels. The width includes the spine. */
export const COVER_BOXES: Record<BookCoverSize, { width: number; height: number; spine: number }> = {
  xs: { width: 68, height: 92, spine: 10 },
  sm: { width: 132, height: 180, spine: 14 },
  md: { width: 160, height: 220, spine: 16 },
  lg: { width: 200, height: 280, spine: 18 },
};

/** Scales an image of the front cover to fit into the box beside the spine. Null for an image without a size. */
export function bookCoverFrame(
  width: number,
  height: number,
  boxWidth: number,
  boxHeight: number,
  spineWidth: number,
) {
  const isMeasured = [width, height, boxWidth, boxHeight, spineWidth].every(Number.isFinite);
  if (!isMeasured || width <= 0 || height <= 0) return null;
  const scale = Math.min((boxWidth - spineWidth) / width, boxHeight / height);
  const whole = width * scale + spineWidth;
  return { width: whole, height: height * scale, spinePercent: (spineWidth / whole) * 100 };
}
