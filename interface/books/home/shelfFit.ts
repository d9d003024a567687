const HOME_BOOK_CARD_WIDTH_PX = 168;
const HOME_BOOK_GAP_PX = 24;
const HOME_BOOKS_MIN_VISIBLE = 1;
const HOME_BOOKS_FALLBACK_VISIBLE = 5;

/** How many books fit into one row of the shelf; 5 as long as its width is unknown. */
export function countHomeBooksThatFit(widthPx: number): number {
  if (widthPx <= 0) return HOME_BOOKS_FALLBACK_VISIBLE;
  const fitting = Math.floor((widthPx + HOME_BOOK_GAP_PX) / (HOME_BOOK_CARD_WIDTH_PX + HOME_BOOK_GAP_PX));
  return Math.max(HOME_BOOKS_MIN_VISIBLE, fitting);
}
