import { useMemo } from 'react';
import type { DocumentRecord, TimelineEventRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Select } from '../../ui';
import { StoryBibleSearchBar } from './StoryBibleSearchBar';
import styles from './timeline.module.css';
import { importanceOptions } from './timelineEvents';
import type { TimelineFilter } from './useTimelineFilter';

/** The search field and filters above the list of events. */
export function TimelineFilters({
  filter,
  events,
  documents,
  onChange,
}: {
  filter: TimelineFilter;
  events: readonly TimelineEventRecord[];
  documents: readonly DocumentRecord[];
  onChange(filter: TimelineFilter): void;
}) {
  const t = useTranslation();
  const importances = useMemo(() => importanceOptions(events), [events]);
  const books = documents.filter(({ type }) => type === 'manuscript');
  return (
    <div className={styles.filters}>
      <StoryBibleSearchBar
        value={filter.search}
        placeholder={t('storyBible.timeline.searchPlaceholder')}
        onChange={(search) => onChange({ ...filter, search })}
      />
      <Select
        hideLabel
        label={t('storyBible.fields.importance')}
        value={filter.importance}
        onChange={(importance) => onChange({ ...filter, importance })}
        options={[
          { value: '', label: t('storyBible.timeline.allImportance') },
          ...importances.map((value) => ({ value, label: value })),
        ]}
      />
      {books.length > 0 && (
        <Select
          hideLabel
          label={t('storyBible.shared.books')}
          value={filter.book}
          onChange={(book) => onChange({ ...filter, book })}
          options={[
            { value: 'all', label: t('storyBible.shared.allBooks') },
            { value: 'series', label: t('storyBible.shared.seriesWide') },
            ...books.map(({ id, title }) => ({ value: id, label: title })),
          ]}
        />
      )}
    </div>
  );
}
