import type { CharacterRecord, CharacterRole, CharacterStoryStatus } from '../../../shared/records';
import { characterMatchesQuery } from '../../../shared/storybible/mentionItems';
import { foldText } from '../../../shared/text/fold';
import type { EntryContext } from '../../session/pageProperties';
import { compareTexts } from '../fields/sorting';

/** Pagination: how many characters the list shows at first, and how many each "Show more" adds. */
export const CHARACTER_PAGE_SIZE = 120;

export const CHARACTER_SORTS = ['name', 'role', 'status', 'updated'] as const;
type CharacterSort = (typeof CHARACTER_SORTS)[number];

/** Whether the list shows all characters of the project, those of no book ("workspace"), or those of one book. */
interface CharacterBrowseScope {
  scope: 'all' | 'workspace' | 'book';
  selectedBookId: string | null;
}

export interface CharacterWorkspaceFilters extends CharacterBrowseScope {
  query: string;
  role: CharacterRole | 'all';
  status: CharacterStoryStatus | 'all';
  sort: CharacterSort;
  pinnedIds?: readonly string[];
}

/** The chosen filters and sorting, and how many characters are shown. */
export interface CharacterBrowsing extends Omit<CharacterWorkspaceFilters, 'pinnedIds'> {
  visibleCount: number;
}

export const NO_FILTERS = { query: '', role: 'all', status: 'all' } as const;

export const startBrowsing = (scope: CharacterBrowseScope): CharacterBrowsing => ({
  ...scope,
  ...NO_FILTERS,
  sort: 'name',
  visibleCount: CHARACTER_PAGE_SIZE,
});

/** Changes filters or sorting. Resets `visibleCount`, unless `change` sets it or only replaces one book by another. */
export const browseBy = (
  browsing: CharacterBrowsing,
  change: Partial<CharacterBrowsing>,
): CharacterBrowsing => ({
  ...browsing,
  ...(!(browsing.scope === 'book' && change.scope === 'book') && { visibleCount: CHARACTER_PAGE_SIZE }),
  ...change,
});

export const ALL_CHARACTERS: CharacterBrowseScope = { scope: 'all', selectedBookId: null };

export const resolveCharacterInitialScope = (
  entryContext: EntryContext,
  activeBookId: string | null,
): CharacterBrowseScope =>
  entryContext === 'book' && activeBookId ? { scope: 'book', selectedBookId: activeBookId } : ALL_CHARACTERS;

export function characterScopeFromValue(
  value: string,
  validBookIds: ReadonlySet<string>,
): CharacterBrowseScope {
  if (value === 'workspace') return { scope: 'workspace', selectedBookId: null };
  return validBookIds.has(value) ? { scope: 'book', selectedBookId: value } : ALL_CHARACTERS;
}

/** The book preselected for a new character; null for one that all books share. */
export const getCharacterCreationBookId = ({ scope, selectedBookId }: CharacterBrowseScope): string | null =>
  scope === 'book' ? selectedBookId : null;

export const isInScope = (
  { manuscriptId }: CharacterRecord,
  { scope, selectedBookId }: CharacterBrowseScope,
): boolean => {
  if (scope === 'all') return true;
  return scope === 'workspace'
    ? manuscriptId === null
    : selectedBookId !== null && manuscriptId === selectedBookId;
};

const SEARCHED = ['description', 'tags', 'personality', 'occupation', 'affiliation'] as const;

const isFound = (character: CharacterRecord, query: string): boolean =>
  characterMatchesQuery(character, query) ||
  SEARCHED.some((field) => foldText(character[field]).includes(query));

const ORDERS: Record<CharacterSort, (one: CharacterRecord, next: CharacterRecord) => number> = {
  name: (one, next) => compareTexts(one.name, next.name),
  role: (one, next) => compareTexts(one.role, next.role) || compareTexts(one.name, next.name),
  status: (one, next) => compareTexts(one.storyStatus, next.storyStatus) || compareTexts(one.name, next.name),
  updated: (one, next) => Date.parse(next.updatedAt) - Date.parse(one.updatedAt),
};

/** Returns the characters that match the filters: first the pinned ones, then the others, both sorted as chosen. */
export function filterCharacterWorkspace(
  characters: readonly CharacterRecord[],
  { query, role, status, sort, pinnedIds = [], ...browseScope }: CharacterWorkspaceFilters,
): CharacterRecord[] {
  const wanted = foldText(query.trim());
  const pinned = new Set(pinnedIds);
  const order = ORDERS[sort];
  return characters
    .filter(
      (character) =>
        isInScope(character, browseScope) &&
        (role === 'all' || character.role === role) &&
        (status === 'all' || character.storyStatus === status) &&
        (wanted === '' || isFound(character, wanted)),
    )
    .sort((one, next) => Number(pinned.has(next.id)) - Number(pinned.has(one.id)) || order(one, next));
}

export const visibleCharacterPage = <Item>(items: readonly Item[], visibleCount: number): Item[] =>
  items.slice(0, Math.max(0, visibleCount));
