import { ChevronsDownUp, ChevronsUpDown, PanelLeftClose, Plus } from 'lucide-react';
import { memo, type RefObject, useRef } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Button, IconButton, SearchField, SegmentedControl, Select, tooltip } from '../../ui';
import styles from './LocationExplorer.module.css';
import { LocationRows } from './LocationRows';
import { locationTypeOptions } from './LocationType';
import { type LocationsScreen, type LocationsState, PAGE_SIZE } from './locationsScreen';
import type { LocationLists } from './useLocationLists';
import { useStoryBibleListKeyboard } from './useStoryBibleListKeyboard';

interface ExplorerProps {
  screen: LocationsScreen;
  state: LocationsState;
  lists: LocationLists;
  manuscripts: readonly DocumentRecord[];
  /** Whether to offer the book filter. False on the page of one book. */
  withBooks: boolean;
  isEditing: boolean;
  onRetry?(): void;
}

/** The locations as a tree with drag and drop, or as a flat list, with search and filters. */
export const LocationExplorer = memo(function Explorer(view: ExplorerProps) {
  const { screen, state, lists, isEditing } = view;
  const t = useTranslation();
  const text = (key: string) => t(`storyBible.locations.${key}`);
  const searchField = useRef<HTMLInputElement>(null);
  const { displayedRows } = lists;
  useStoryBibleListKeyboard(
    displayedRows.map(({ location }) => location.id),
    state.selectedId,
    screen.selectLocation,
    searchField,
    !isEditing,
  );
  return (
    <section aria-label={text('hierarchy')} className={styles.explorer}>
      <header className={styles.head}>
        <SegmentedControl
          label={text('hierarchy')}
          value={state.explorerMode}
          options={[
            { value: 'hierarchy', label: text('hierarchy') },
            { value: 'all', label: text('allLocations') },
          ]}
          onChange={(explorerMode) => screen.set({ explorerMode, search: '', allLimit: PAGE_SIZE })}
        />
        <IconButton
          icon={PanelLeftClose}
          label={text('collapseHierarchy')}
          onClick={() => screen.set({ hierarchyCollapsed: true })}
        />
        <Button
          tone="accent"
          icon={Plus}
          aria-label={text('addLocation')}
          {...tooltip(text('addLocation'))}
          onClick={() => screen.openCreate()}
          className={styles.add}
        />
      </header>
      <Filters {...view} searchField={searchField} />
      <LocationRows {...view} />
    </section>
  );
});

function Filters({
  screen,
  state,
  lists,
  manuscripts,
  withBooks,
  searchField,
}: ExplorerProps & { searchField: RefObject<HTMLInputElement | null> }) {
  const t = useTranslation();
  const text = (key: string) => t(`storyBible.locations.${key}`);
  const { search, explorerMode, bookFilter, typeFilter, expandedIds, selectedId } = state;
  const isTree = explorerMode === 'hierarchy' && search === '';
  const hasExpandedBranch = lists.scopedParentIds.some((id) => expandedIds.has(id));

  const toggleBranches = () => {
    const changed = new Set(expandedIds);
    for (const id of lists.scopedParentIds) hasExpandedBranch ? changed.delete(id) : changed.add(id);
    screen.set({ expandedIds: changed, revealed: selectedId === null ? null : { id: selectedId } });
  };
  return (
    <div className={styles.filters}>
      <SearchField
        ref={searchField}
        label={text('searchPlaceholder')}
        value={search}
        onChange={(typed) => screen.set({ search: typed, allLimit: PAGE_SIZE })}
      />
      {withBooks && (
        <Select
          hideLabel
          label={t('storyBible.shared.bookScope')}
          value={bookFilter ?? 'workspace'}
          options={[
            { value: 'all', label: t('storyBible.shared.allBooks') },
            { value: 'workspace', label: t('storyBible.shared.workspaceWide') },
            ...manuscripts.map(({ id, title }) => ({ value: id, label: title })),
          ]}
          onChange={(value) => screen.filterByBook(value === 'workspace' ? null : value)}
        />
      )}
      {isTree ? (
        <IconButton
          icon={hasExpandedBranch ? ChevronsDownUp : ChevronsUpDown}
          label={text(hasExpandedBranch ? 'collapseAll' : 'expandAll')}
          disabled={lists.scopedParentIds.length === 0}
          onClick={toggleBranches}
        />
      ) : (
        <Select
          hideLabel
          label={t('storyBible.shared.type')}
          value={typeFilter}
          options={[
            { value: 'all' as const, label: t('storyBible.filters.allTypes') },
            ...locationTypeOptions(t),
          ]}
          onChange={(type) => screen.set({ typeFilter: type })}
        />
      )}
    </div>
  );
}
