import { useState } from 'react';
import { readRemembered, remember } from '../../session/remembered';
import {
  POSTS_VIEWS,
  type PostsOrder,
  type PostsVariant,
  type PostsViewMode,
  type StatusFilter,
  statusFilterValues,
} from './postsView';

/** The view, order and filters of a page of posts. They are remembered for all workspaces together. */
export interface PostsChoices {
  view: PostsViewMode;
  sort: PostsOrder;
  filter: StatusFilter;
  /** The id of a newsletter, or "all". Only the page of issues has this choice. */
  publication: string;
}

export const ALL_PUBLICATIONS = 'all';

type Keys = Record<keyof PostsChoices, string>;

const keysUnder = (prefix: string): Keys => ({
  view: `${prefix}.view-mode`,
  sort: `${prefix}.sort-order`,
  filter: `${prefix}.status-filter`,
  publication: `${prefix}.publication-filter`,
});
const KEYS: Record<PostsVariant, Keys> = {
  blog: keysUnder('lorewick.posts'),
  newsletter: keysUnder('lorewick.newsletters.issues'),
};
/** Where earlier versions kept the choices for newsletter issues. Only read, as long as there are no newer ones. */
const LEGACY_KEYS = keysUnder('lorewick.newsletters');

const parseStatusFilter = (value: string | null): StatusFilter | null =>
  statusFilterValues.find((filter) => filter === value) ?? null;

export function readPostsChoices(variant: PostsVariant): PostsChoices {
  const keys = KEYS[variant];
  const readLegacy = (name: keyof Keys) =>
    variant === 'newsletter' ? readRemembered(LEGACY_KEYS[name]) : null;
  const view = readRemembered(keys.view) || readLegacy('view');
  if (view === 'compact') remember(keys.view, 'grid'); // "compact" is the grid's name in earlier versions
  return {
    view: POSTS_VIEWS.find((mode) => mode === view) ?? 'grid',
    sort: (readRemembered(keys.sort) || readLegacy('sort')) === 'oldest' ? 'oldest' : 'newest',
    filter:
      parseStatusFilter(readRemembered(keys.filter)) ?? parseStatusFilter(readLegacy('filter')) ?? 'all',
    publication: (variant === 'newsletter' && readRemembered(keys.publication)) || ALL_PUBLICATIONS,
  };
}

/** The choices of a page of posts. Each change is saved in local storage at once. */
export function usePostsChoices(variant: PostsVariant) {
  const [choices, setChoices] = useState(() => readPostsChoices(variant));
  function choose<Name extends keyof PostsChoices>(name: Name, value: PostsChoices[Name]): void {
    setChoices((held) => ({ ...held, [name]: value }));
    remember(KEYS[variant][name], value);
  }
  return [choices, choose] as const;
}
