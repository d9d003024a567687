import { TAG_SORTS, type TagSort } from './tagLists';

const KEY = 'lorewick.tags-sort';

export function loadTagSort(): TagSort {
  try {
    const stored = localStorage.getItem(KEY);
    return TAG_SORTS.find((sort) => sort === stored) ?? 'name';
  } catch {
    return 'name';
  }
}

export function saveTagSort(sort: TagSort): void {
  try {
    localStorage.setItem(KEY, sort);
  } catch {
    // It holds until the page is left.
  }
}
