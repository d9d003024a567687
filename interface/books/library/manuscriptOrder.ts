/*
 * Sorts books by their last change, with pinned ones first, and returns a new array so that the
 * caller's list keeps its order.
 */
import type { DocumentRecord } from '../../../shared/records';

export type ManuscriptOrder = 'newest' | 'oldest';

/** When a book was last changed. A book with invalid dates counts as the oldest. */
const getManuscriptSortTime = ({
  updatedAt,
  createdAt,
}: Pick<DocumentRecord, 'updatedAt' | 'createdAt'>): number =>
  Date.parse(updatedAt) || Date.parse(createdAt) || 0;

export function sortManuscripts(
  books: readonly DocumentRecord[],
  order: ManuscriptOrder = 'newest',
  { pinnedIds = [] }: { pinnedIds?: readonly string[] } = {},
): DocumentRecord[] {
  const pinned = new Set(pinnedIds);
  // For "newest", times 5 and 3 give -1 * (5 - 3) = -2, so the later book comes first.
  const direction = order === 'newest' ? -1 : 1;
  // Each comparison counts only if the one before it is 0. Pinned books lead in both orders, and
  // equal times fall back to the title from A to Z, whichever order is chosen.
  return books.toSorted(
    (left, right) =>
      Number(pinned.has(right.id)) - Number(pinned.has(left.id)) ||
      direction * (getManuscriptSortTime(left) - getManuscriptSortTime(right)) ||
      left.title.localeCompare(right.title),
  );
}
