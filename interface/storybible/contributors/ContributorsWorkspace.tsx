import { ChevronDown, Grid2x2, List, Plus, Search, UserRound } from 'lucide-react';
import { useDeferredValue, useEffect, useMemo, useState } from 'react';
import { CONTRIBUTOR_ROLES, type ContributorRecord, type DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { rememberedChoice } from '../../session/remembered';
import { Button, EmptyState, PageHead, SearchField, SegmentedControl, Select, StatusCallout } from '../../ui';
import page from '../../ui/pages.module.css';
import { useToast } from '../../ui/toasts';
import { byTitle } from '../fields';
import { useLoaded } from '../links';
import { StoryBibleLoading } from '../StoryBibleLoading';
import { ContributorDialog } from './ContributorDialog';
import { ContributorCard, ContributorRow } from './ContributorItems';
import {
  contributorRoleLabelKey,
  linkBookTitles,
  matchesContributorRole,
  ROLE_GROUPS,
  type RoleFilter,
  searchContributors,
} from './contributors';
import styles from './contributors.module.css';

const rememberedView = rememberedChoice('lorewick.authors.view-mode', ['grid', 'list'], 'grid');

export interface ContributorsWorkspaceProperties {
  projectId: string;
  documents: DocumentRecord[];
  focusId: string | null;
  onFocusHandled(): void;
}

const PAGE_SIZE = 120;

async function readContributors(projectId: string) {
  const { authors: bridge, media } = window.lorewick;
  const [authors, links, mediaAssets] = await Promise.all([
    bridge.list(projectId),
    bridge.listLinks(projectId),
    media.list(projectId).catch(() => []), // without pictures the letters stay
  ]);
  return { authors, links, mediaAssets };
}

/** The people and houses behind the books of a project. */
export const ContributorsWorkspace = (properties: ContributorsWorkspaceProperties) => (
  <Contributors key={properties.projectId} {...properties} />
);

function Contributors({ projectId, documents, focusId, onFocusHandled }: ContributorsWorkspaceProperties) {
  const t = useTranslation();
  const text = (key: string, values?: Record<string, string | number>) => t(`authors.${key}`, values);
  const { showToast } = useToast();
  const lists = useLoaded(projectId, () => readContributors(projectId));
  const { authors, links, mediaAssets } = lists.value ?? NOTHING;

  const [query, setQuery] = useState('');
  const [filter, setFilter] = useState<RoleFilter>('all');
  const [visibleCount, setVisibleCount] = useState(PAGE_SIZE);
  const [view, setView] = useState(rememberedView.read);
  /** undefined while the dialog is closed, null for somebody new. */
  const [edited, setEdited] = useState<ContributorRecord | null>();

  const books = useMemo(
    () => documents.filter(({ type }) => type === 'manuscript').sort(byTitle),
    [documents],
  );
  const titles = useMemo(() => linkBookTitles(links, books), [links, books]);
  // A letter in the search field appears at once, the list a moment later.
  const sought = useDeferredValue(query);
  const found = useMemo(
    () =>
      searchContributors(
        authors.filter((author) => matchesContributorRole(author, filter)),
        sought,
        titles,
      ),
    [authors, filter, sought, titles],
  );
  const narrow = (change: () => void) => {
    change();
    setVisibleCount(PAGE_SIZE);
  };
  const chooseRole = (role: RoleFilter) => narrow(() => setFilter(role));

  useFocusRequest(focusId, lists, (author) => {
    if (author) setEdited(author);
    else showToast(t('tags.unavailable'), 'error');
    onFocusHandled();
  });

  /** Fails when the lists cannot be read, which the dialog then says. */
  async function readAgain() {
    lists.replace(await readContributors(projectId));
    setEdited(undefined);
  }

  if (!lists.value)
    return lists.hasFailed ? (
      <div className={page.content}>
        <StatusCallout variant="error">
          {t('common.error')} <Button onClick={() => void lists.reload()}>{t('nav.retryLoad')}</Button>
        </StatusCallout>
      </div>
    ) : (
      <StoryBibleLoading label={text('loading')} />
    );
  const add = (tone: 'accent' | 'ghost') => (
    <Button tone={tone} icon={Plus} onClick={() => setEdited(null)}>
      {text('addContributor')}
    </Button>
  );
  const Item = view === 'list' ? ContributorRow : ContributorCard;
  const groups = ['all', 'authors', 'editors', 'publishers'] as const;
  return (
    <div className={page.content}>
      <PageHead icon={UserRound} eyebrow={text('eyebrow')} title={text('title')} line={text('description')}>
        {add('accent')}
      </PageHead>
      {authors.length === 0 ? (
        <EmptyState title={text('emptyTitle')} icon={UserRound} action={add('ghost')}>
          {text('emptyDescription')}
        </EmptyState>
      ) : (
        <>
          <div className={styles.filters}>
            <SearchField
              label={text('search')}
              placeholder={text('searchPlaceholder')}
              value={query}
              onChange={(typed) => narrow(() => setQuery(typed))}
              className={styles.search}
            />
            <SegmentedControl<RoleFilter>
              label={text('filterLabel')}
              value={filter}
              onChange={chooseRole}
              options={groups.map((group) => ({ value: group, label: text(`filters.${group}`) }))}
            />
            <Select<RoleFilter>
              hideLabel
              label={text('roleFilter')}
              value={filter}
              onChange={chooseRole}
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
              onChange={(chosen) => {
                setView(chosen);
                rememberedView.write(chosen);
              }}
              options={[
                { value: 'grid', label: text('gridView'), icon: Grid2x2 },
                { value: 'list', label: text('listView'), icon: List },
              ]}
              className={styles.views}
            />
          </div>
          <div className={styles.found}>
            <p role="status" className="meta number">
              {text('resultCount', { count: found.length })}
            </p>
            {(query !== '' || filter !== 'all') && (
              <Button
                tone="plain"
                size="small"
                onClick={() =>
                  narrow(() => {
                    setQuery('');
                    setFilter('all');
                  })
                }
              >
                {text('clearFilters')}
              </Button>
            )}
          </div>
          {found.length === 0 && <EmptyState icon={Search}>{text('noResults')}</EmptyState>}
          <div className={styles[view]}>
            {found.slice(0, visibleCount).map((author) => (
              <Item
                key={author.id}
                {...{ author, mediaAssets }}
                bookTitles={titles.get(author.id) ?? []}
                onEdit={() => setEdited(author)}
              />
            ))}
          </div>
          {found.length > visibleCount && (
            <Button
              icon={ChevronDown}
              onClick={() => setVisibleCount(visibleCount + PAGE_SIZE)}
              className={styles.more}
            >
              {text('showMore', { count: Math.min(PAGE_SIZE, found.length - visibleCount) })}
            </Button>
          )}
        </>
      )}
      {edited !== undefined && (
        <ContributorDialog
          key={edited?.id}
          author={edited}
          {...{ projectId, books, links, mediaAssets }}
          onClose={() => setEdited(undefined)}
          onChanged={readAgain}
          onDeleted={async () => {
            await readAgain();
            showToast(text('deleted'), 'success');
          }}
        />
      )}
    </div>
  );
}

const NOTHING = { authors: [], links: [], mediaAssets: [] };

/** Answers a request from another page. Somebody whom the list lacks may be new, so it is read once more first. */
function useFocusRequest(
  focusId: string | null,
  { value, reload }: Pick<ReturnType<typeof useLoaded<{ authors: ContributorRecord[] }>>, 'value' | 'reload'>,
  answer: (author: ContributorRecord | undefined) => void,
): void {
  const [soughtId, setSoughtId] = useState('');
  useEffect(() => {
    if (!focusId || !value) return;
    const author = value.authors.find(({ id }) => id === focusId);
    if (author || soughtId === focusId) answer(author);
    else void reload().then(() => setSoughtId(focusId));
  }, [focusId, value, soughtId]);
}
