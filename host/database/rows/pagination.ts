/** The highest `limit` for listing activities. It also replaces a `limit` that isn't a number. */
export const MAX_ACTIVITY_LIST_LIMIT = 200;
export const DEFAULT_MEDIA_PAGE_LIMIT = 60;
export const MAX_MEDIA_PAGE_LIMIT = 200;

export const normalizePaginationLimit = (limit: unknown, fallback: number, maximum: number): number =>
  typeof limit === 'number' && Number.isFinite(limit)
    ? Math.min(Math.max(Math.trunc(limit), 1), maximum)
    : fallback;

export const normalizePaginationOffset = (offset: unknown): number =>
  typeof offset === 'number' && Number.isFinite(offset) ? Math.max(Math.trunc(offset), 0) : 0;
