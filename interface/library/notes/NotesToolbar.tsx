import { Funnel, Tag } from 'lucide-react';
import type { ReactNode } from 'react';
import type { Terminology } from '../../../shared/records';
import { type Translator, useTranslation } from '../../i18n';
import { SegmentedControl } from '../../ui';
import { FilterMenu } from './FilterMenu';
import styles from './NotesPanel.module.css';
import type { NoteFilterKey } from './noteConnections';
import { type NotesViewMode, notesViewOptions } from './notesViewMode';
import type { NoteList } from './useNoteList';

export const noteFilters = (
  { manuscripts, chapters }: Terminology,
  t: Translator,
): { value: NoteFilterKey; label: string }[] => [
  { value: 'all', label: t('pages.notes.filters.all') },
  { value: 'standalone', label: t('pages.notes.filters.standalone') },
  { value: 'manuscript', label: t('pages.notes.filters.manuscript', { manuscript: manuscripts }) },
  { value: 'chapter', label: t('pages.notes.filters.chapter', { chapter: chapters }) },
  { value: 'article', label: t('pages.notes.filters.article') },
  { value: 'linked', label: t('pages.notes.filters.linked') },
];

export function NotesToolbar({
  list: { filter, setFilter, tag, setTag, tags },
  filters,
  mode,
  onMode,
  children,
}: {
  list: NoteList;
  filters: ReturnType<typeof noteFilters>;
  mode: NotesViewMode;
  onMode(mode: NotesViewMode): void;
  children: ReactNode;
}) {
  const t = useTranslation();
  return (
    <div className={styles.bar}>
      <FilterMenu<NoteFilterKey>
        label={filters.find(({ value }) => value === filter)?.label ?? ''}
        name={t('pages.notes.eyebrow')}
        icon={Funnel}
        options={filters}
        value={filter}
        isActive={filter !== 'all'}
        onChange={setFilter}
      />
      {tags.length > 0 && (
        <FilterMenu
          label={tag ?? t('pages.notes.filterByTag')}
          name={t('pages.notes.filterByTag')}
          icon={Tag}
          options={[
            { value: '', label: t('pages.notes.allTags') },
            ...tags.map((name) => ({ value: name, label: name })),
          ]}
          value={tag ?? ''}
          isActive={tag !== null}
          onChange={(name) => setTag(name || null)}
        />
      )}
      <SegmentedControl
        label={t('pages.notes.eyebrow')}
        value={mode}
        onChange={onMode}
        options={notesViewOptions.map(({ label, hint, ...option }) => ({
          ...option,
          label: t(label),
          hint: t(hint),
        }))}
        className={styles.views}
      />
      {children}
    </div>
  );
}
