import { LayoutGrid, LayoutList, List, type LucideIcon, Table } from 'lucide-react';
import type { DocumentRecord } from '../../../shared/records';
import { getLocalizedArticleStatusOptions, useTranslation } from '../../i18n';
import { SegmentedControl, Select, type SelectOption } from '../../ui';
import styles from './PostsPage.module.css';
import { ALL_PUBLICATIONS, type PostsChoices } from './postsChoices';
import { POSTS_VIEWS, type PostsText, type PostsViewMode } from './postsView';

const VIEWS: Record<PostsViewMode, { key: string; icon: LucideIcon }> = {
  grid: { key: 'viewGrid', icon: LayoutGrid },
  list: { key: 'viewList', icon: List },
  detail: { key: 'viewDetail', icon: LayoutList },
  table: { key: 'viewTable', icon: Table },
};

export function PostsToolbar({
  choices,
  onChoose,
  publications,
  text,
}: {
  choices: PostsChoices;
  onChoose<Name extends keyof PostsChoices>(name: Name, value: PostsChoices[Name]): void;
  /** The newsletters to filter by. Without any, that filter is omitted. */
  publications: DocumentRecord[];
  text: PostsText;
}) {
  const t = useTranslation();
  return (
    <div className={styles.toolbar}>
      <SegmentedControl
        iconsOnly
        label={text('filterView')}
        value={choices.view}
        onChange={(view) => onChoose('view', view)}
        options={POSTS_VIEWS.map((value) => ({
          value,
          label: text(VIEWS[value].key),
          icon: VIEWS[value].icon,
        }))}
      />
      {publications.length > 0 && (
        <FilterSelect
          label={text('filterNewsletter')}
          value={choices.publication}
          onChange={(id) => onChoose('publication', id)}
          options={[
            { value: ALL_PUBLICATIONS, label: text('allNewsletters') },
            ...publications.map(({ id, title }) => ({ value: id, label: title })),
          ]}
        />
      )}
      <FilterSelect
        label={text('filterStatus')}
        value={choices.filter}
        onChange={(filter) => onChoose('filter', filter)}
        options={[
          { value: 'all', label: text('all') },
          { value: 'active', label: text('active') },
          ...getLocalizedArticleStatusOptions(t),
        ]}
      />
      <FilterSelect
        label={text('filterSort')}
        value={choices.sort}
        onChange={(sort) => onChoose('sort', sort)}
        options={[
          { value: 'newest', label: text('newestFirst') },
          { value: 'oldest', label: text('oldestFirst') },
        ]}
      />
    </div>
  );
}

/** A select with its label beside it: a label above would make the toolbar higher. */
const FilterSelect = <Value extends string>(select: {
  label: string;
  value: Value;
  options: SelectOption<Value>[];
  onChange(value: Value): void;
}) => <Select {...select} className={styles.filter} />;
