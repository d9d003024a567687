/*
 * Draws the controls above the character list and the line with the result count below them. It
 * keeps no filter state: the current choice comes in as browsing, and a change goes out through
 * browse, after which new props bring the result back. The chips in the second row undo the role
 * and status filters through that same function.
 */
import { X } from 'lucide-react';
import { CHARACTER_ROLES, CHARACTER_STORY_STATUSES, type DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Button, Chip, SearchField, Select } from '../../ui';
import { CharacterViewToggle } from './CharacterListItems';
import {
  CHARACTER_SORTS,
  type CharacterBrowsing,
  characterScopeFromValue,
  NO_FILTERS,
} from './characterFilter';
import styles from './characters.module.css';
import type { CharactersScreen } from './charactersScreen';
import type { CharacterView } from './characterView';
import { useSlashToSearch } from './useSlashToSearch';

/** Search, filters, sorting and layout of the character list, and the number of results. */
export function CharacterFilters({
  browsing,
  browse,
  books,
  count,
  view,
  onViewChange,
}: {
  /**
   * The book select merges two properties into one value: the id of the selected book if the scope
   * is book, otherwise the scope itself. A book scope without a selected id falls back to all, so
   * the select still has a matching option.
   */
  browsing: CharacterBrowsing;
  /**
   * Receives just the properties that a control changes, such as { role: 'all' } from the chip
   * that removes the role filter.
   */
  browse: CharactersScreen['browse'];
  /**
   * Supplies the book options and also the set of known ids that characterScopeFromValue gets, so
   * that it can tell a book's id from the fixed values all and workspace.
   */
  books: readonly DocumentRecord[];
  /**
   * The count 1 has a text of its own; 0 and larger numbers share the other one. At 0 the clear
   * button is hidden here even if filters are set.
   */
  count: number;
  view: CharacterView;
  onViewChange(view: CharacterView): void;
}) {
  const t = useTranslation();
  // The optional values fill the placeholders of a text, such as the count or the name of the
  // active role.
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`storyBible.characters.${key}`, values);
  // This ref must stay on the search field, since it is how the hook gets hold of the input.
  const search = useSlashToSearch();
  // Covers the query, the role and the status. Neither a chosen book nor the sort order counts, so
  // with just a book selected and 5 results the clear button stays away.
  const isFiltered = browsing.query !== '' || browsing.role !== 'all' || browsing.status !== 'all';
  return (
    <>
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
        <CharacterViewToggle value={view} onChange={onViewChange} />
      </div>

      <div className={styles.found}>
        <p role="status" className="meta number">
          {text(count === 1 ? 'resultCountOne' : 'resultCount', { count })}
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
        {isFiltered && count > 0 && (
          <Button tone="plain" size="small" onClick={() => browse(NO_FILTERS)}>
            {text('clearFilters')}
          </Button>
        )}
      </div>
    </>
  );
}
