import type { CharacterRecord, CharacterRole, CharacterStoryStatus } from '../../../shared/records';
import { characterMatchesQuery } from '../../../shared/storybible/mentionItems';
import { foldText } from '../../../shared/text/fold';
import type { EntryContext } from '../../session/pageProperties';
import { compareTexts } from '../fields/sorting';

/** How many characters the list shows at first, and adds each time. */
export const CHARACTER_PAGE_SIZE = 120;

export const CHARACTER_SORTS = ['name', 'role', 'status', 'updated'] as const;
type CharacterSort = (typeof CHARACTER_SORTS)[number];

/** All characters of the project, those of no book, or those of one book. */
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

/** What the author has chosen above the list, and how far the list has been opened. */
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

/** Another question starts at the first page again; the same one for another book keeps its length. */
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

/** null makes a character that all books share. */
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

/** The characters that the filters let through: the pinned ones first, each part in the chosen order. */
export function filterCharacterWorkspace(
  characters: readonly CharacterRecord[],
  { query, role, status, sort, pinnedIds = [], ...place }: CharacterWorkspaceFilters,
): CharacterRecord[] {
  const wanted = foldText(query.trim());
  const pinned = new Set(pinnedIds);
  const order = ORDERS[sort];
  return characters
    .filter(
      (character) =>
        isInScope(character, place) &&
        (role === 'all' || character.role === role) &&
        (status === 'all' || character.storyStatus === status) &&
        (wanted === '' || isFound(character, wanted)),
    )
    .sort((one, next) => Number(pinned.has(next.id)) - Number(pinned.has(one.id)) || order(one, next));
}

export const visibleCharacterPage = <Item>(items: readonly Item[], visibleCount: number): Item[] =>
  items.slice(0, Math.max(0, visibleCount));
