import { Grid2x2, List } from 'lucide-react';
import { CONTRIBUTOR_ROLES } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { rememberedChoice } from '../../session/remembered';
import { Button, SearchField, SegmentedControl, Select } from '../../ui';
import { contributorRoleLabelKey, ROLE_GROUPS, type RoleFilter } from './contributors';
import styles from './contributors.module.css';

export interface ContributorFilter {
  query: string;
  role: RoleFilter;
}

export const NO_FILTER: ContributorFilter = { query: '', role: 'all' };

export const rememberedView = rememberedChoice('lorewick.authors.view-mode', ['grid', 'list'], 'grid');
type View = ReturnType<typeof rememberedView.read>;

const GROUPS = ['all', 'authors', 'editors', 'publishers'] as const;

/** Search, filters and layout of the list of contributors, and the number of results. */
export function ContributorFilters({
  filter,
  count,
  view,
  onFilterChange,
  onViewChange,
}: {
  filter: ContributorFilter;
  count: number;
  view: View;
  onFilterChange(change: Partial<ContributorFilter>): void;
  onViewChange(view: View): void;
}) {
  const t = useTranslation();
  const text = (key: string, values?: Record<string, number>) => t(`authors.${key}`, values);
  return (
    <>
      <div className={styles.filters}>
        <SearchField
          label={text('search')}
          placeholder={text('searchPlaceholder')}
          value={filter.query}
          onChange={(query) => onFilterChange({ query })}
          className={styles.search}
        />
        <SegmentedControl<RoleFilter>
          label={text('filterLabel')}
          value={filter.role}
          onChange={(role) => onFilterChange({ role })}
          options={GROUPS.map((group) => ({ value: group, label: text(`filters.${group}`) }))}
        />
        <Select<RoleFilter>
          hideLabel
          label={text('roleFilter')}
          value={filter.role}
          onChange={(role) => onFilterChange({ role })}
          options={[
            { value: 'all', label: text('filters.allRoles') },
            ...(Object.keys(ROLE_GROUPS) as (keyof typeof ROLE_GROUPS)[]).map((group) => ({
              value: group,
              label: text(`filters.${group}`),
            })),
            ...CONTRIBUTOR_ROLES.map((role) => ({
              value: role,
              label: t(contributorRoleLabelKey(role)),
            })),
          ]}
        />
        <SegmentedControl
          iconsOnly
          label={t('misc.documentsTab.view')}
          value={view}
          onChange={onViewChange}
          options={[
            { value: 'grid', label: text('gridView'), icon: Grid2x2 },
            { value: 'list', label: text('listView'), icon: List },
          ]}
          className={styles.views}
        />
      </div>
      <div className={styles.found}>
        <p role="status" className="meta number">
          {text('resultCount', { count })}
        </p>
        {(filter.query !== '' || filter.role !== 'all') && (
          <Button tone="plain" size="small" onClick={() => onFilterChange(NO_FILTER)}>
            {text('clearFilters')}
          </Button>
        )}
      </div>
    </>
  );
}
