import { ChevronDown, Download, Plus, Search, Users, X } from 'lucide-react';
import { memo, useDeferredValue, useMemo, useState } from 'react';
import {
  CHARACTER_ROLES,
  CHARACTER_STORY_STATUSES,
  type CharacterRecord,
  type DocumentRecord,
  type LinkRecord,
  type MediaAssetRecord,
} from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Button, Chip, EmptyState, IconButton, PageHead, SearchField, Select } from '../../ui';
import { CharacterCard, CharacterRow, CharacterViewToggle } from './CharacterListItems';
import {
  CHARACTER_PAGE_SIZE,
  CHARACTER_SORTS,
  type CharacterBrowsing,
  characterScopeFromValue,
  filterCharacterWorkspace,
  NO_FILTERS,
  visibleCharacterPage,
} from './characterFilter';
import styles from './characters.module.css';
import type { CharactersScreen } from './charactersScreen';
import { characterView } from './characterView';
import { countStoryLinks } from './storyLinkCounts';
import { useSlashToSearch } from './useSlashToSearch';

interface CharacterBrowserProps {
  screen: CharactersScreen;
  /** Of the whole project. */
  characters: readonly CharacterRecord[];
  /** Those in scope, whatever else is filtered. */
  scoped: readonly CharacterRecord[];
  /** undefined until they have been read. */
  links: readonly LinkRecord[] | undefined;
  mediaAssets: readonly MediaAssetRecord[];
  documents: readonly DocumentRecord[];
  books: readonly DocumentRecord[];
  bookName(character: CharacterRecord): string;
  pinnedIds: readonly string[];
  selectedId: string | null;
  browsing: CharacterBrowsing;
}

const FIRST = 24;

/** The list of characters with all that narrows and orders it. It stays as it is while a profile is read or written. */
export const CharacterBrowser = memo(function CharacterBrowser({
  screen,
  characters,
  scoped,
  links,
  mediaAssets,
  documents,
  books,
  bookName,
  pinnedIds,
  selectedId,
  browsing,
}: CharacterBrowserProps) {
  const t = useTranslation();
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`storyBible.characters.${key}`, values);
  const { browse, open } = screen;
  const [view, setView] = useState(characterView.read);
  const search = useSlashToSearch();

  // Typing goes before drawing the list anew.
  const drawn = useDeferredValue(browsing);
  const found = useMemo(
    () => filterCharacterWorkspace(characters, { ...drawn, pinnedIds }),
    [characters, drawn, pinnedIds],
  );
  // The page opens with as many as a window holds; the rest of them follow while one looks.
  const isWhole = useDeferredValue(true, false);
  const shown = visibleCharacterPage(found, isWhole ? drawn.visibleCount : FIRST);

  const linkCounts = useMemo(
    () => (view === 'list' && links ? countStoryLinks(scoped, links, documents) : null),
    [view, scoped, links, documents],
  );
  const item = (character: CharacterRecord) => ({
    character,
    mediaAssets,
    bookLabel: bookName(character),
    selected: character.id === selectedId,
    pinned: pinnedIds.includes(character.id),
    onOpen: () => open(character.id),
  });
  const isFiltered = browsing.query !== '' || browsing.role !== 'all' || browsing.status !== 'all';

  return (
    <>
      <PageHead
        icon={Users}
        eyebrow={text('workspaceEyebrow')}
        title={text('workspaceTitle')}
        line={text('workspaceDescription')}
      >
        <IconButton
          icon={Download}
          size="large"
          label={t('storyBible.exportImport.exportStoryBible')}
          data-tooltip={t('storyBible.exportImport.exportJson')}
          onClick={screen.exportStory}
        />
        <Button tone="accent" icon={Plus} onClick={screen.add}>
          {text('addCharacter')}
        </Button>
      </PageHead>

      <div className={styles.filters}>
        <SearchField
          ref={search}
          label={text('searchPlaceholder')}
          value={browsing.query}
          onChange={(typed) => browse({ query: typed })}
          className={styles.search}
        />
        <Select
          hideLabel
          name="book"
          label={text('scopeLabel')}
          value={browsing.scope === 'book' ? (browsing.selectedBookId ?? 'all') : browsing.scope}
          onChange={(value) => browse(characterScopeFromValue(value, new Set(books.map(({ id }) => id))))}
          options={[
            { value: 'all', label: t('storyBible.shared.allBooks') },
            { value: 'workspace', label: t('storyBible.shared.workspaceWide') },
            ...books.map(({ id, title }) => ({
              value: id,
              label: title,
              group: t('storyBible.shared.books'),
            })),
          ]}
        />
        <Select
          hideLabel
          name="role"
          label={text('roleFilter')}
          value={browsing.role}
          onChange={(value) => browse({ role: value })}
          options={[
            { value: 'all', label: t('storyBible.filters.allRoles') },
            ...CHARACTER_ROLES.map((value) => ({ value, label: t(`storyBible.roles.${value}`) })),
          ]}
        />
        <Select
          hideLabel
          name="status"
          label={text('statusFilter')}
          value={browsing.status}
          onChange={(value) => browse({ status: value })}
          options={[
            { value: 'all', label: text('allStatuses') },
            ...CHARACTER_STORY_STATUSES.map((value) => ({
              value,
              label: t(`storyBible.storyStatus.${value}`),
            })),
          ]}
        />
        <Select
          hideLabel
          label={text('sortLabel')}
          value={browsing.sort}
          onChange={(value) => browse({ sort: value })}
          options={CHARACTER_SORTS.map((value) => ({
            value,
            label: value === 'status' ? text('sortStatus') : t(`storyBible.sort.${value}`),
          }))}
        />
        <CharacterViewToggle
          value={view}
          onChange={(chosen) => {
            setView(chosen);
            characterView.write(chosen);
          }}
        />
      </div>

      <div className={styles.found}>
        <p role="status" className="meta number">
          {text(found.length === 1 ? 'resultCountOne' : 'resultCount', { count: found.length })}
        </p>
        {browsing.role !== 'all' && (
          <Chip onClick={() => browse({ role: 'all' })}>
            {text('activeRole', { role: t(`storyBible.roles.${browsing.role}`) })}
            <X />
          </Chip>
        )}
        {browsing.status !== 'all' && (
          <Chip onClick={() => browse({ status: 'all' })}>
            {text('activeStatus', { status: t(`storyBible.storyStatus.${browsing.status}`) })}
            <X />
          </Chip>
        )}
        {isFiltered && found.length > 0 && (
          <Button tone="plain" size="small" onClick={() => browse(NO_FILTERS)}>
            {text('clearFilters')}
          </Button>
        )}
      </div>

      {scoped.length === 0 ? (
        <EmptyState
          title={text('workspaceTitle')}
          icon={Users}
          action={
            <Button icon={Plus} onClick={screen.add}>
              {text('addFirst')}
            </Button>
          }
        >
          {text('emptyWorkspace')}
        </EmptyState>
      ) : found.length === 0 ? (
        <EmptyState
          icon={Search}
          action={<Button onClick={() => browse(NO_FILTERS)}>{text('clearFilters')}</Button>}
        >
          {text('noResults')}
        </EmptyState>
      ) : view === 'list' ? (
        <div className={styles.list}>
          {shown.map((character) => (
            <CharacterRow
              key={character.id}
              {...item(character)}
              linkCount={linkCounts?.get(character.id)}
              onEdit={() => open(character.id, true)}
            />
          ))}
        </div>
      ) : (
        <div className={styles[view]}>
          {shown.map((character) => (
            <CharacterCard key={character.id} {...item(character)} portrait={view === 'portrait'} />
          ))}
        </div>
      )}
      {isWhole && shown.length < found.length && (
        <Button
          icon={ChevronDown}
          onClick={() => browse({ visibleCount: browsing.visibleCount + CHARACTER_PAGE_SIZE })}
          className={styles.more}
        >
          {text('loadMore', { count: Math.min(CHARACTER_PAGE_SIZE, found.length - shown.length) })}
        </Button>
      )}
    </>
  );
});
