import { ChevronDown, Plus, Search, UserRound } from 'lucide-react';
import { useDeferredValue, useEffect, useMemo, useState } from 'react';
import type { ContributorRecord, DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useLoaded } from '../../session/useLoaded';
import { Button, EmptyState, PageHead, StatusCallout } from '../../ui';
import page from '../../ui/pages.module.css';
import { useToast } from '../../ui/toasts';
import { byTitle } from '../fields';
import { StoryBibleLoading } from '../StoryBibleLoading';
import { ContributorDialog } from './ContributorDialog';
import { type ContributorFilter, ContributorFilters, NO_FILTER, rememberedView } from './ContributorFilters';
import { ContributorCard, ContributorRow } from './ContributorItems';
import { linkBookTitles, matchesContributorRole, searchContributors } from './contributors';
import styles from './contributors.module.css';

interface ContributorsWorkspaceProperties {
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
    media.list(projectId).catch(() => []), // if this fails, each portrait loads its own image
  ]);
  return { authors, links, mediaAssets };
}

/** The contributors page: people and organizations that are credited on a project's books. */
export const ContributorsWorkspace = (properties: ContributorsWorkspaceProperties) => (
  <Contributors key={properties.projectId} {...properties} />
);

function Contributors({ projectId, documents, focusId, onFocusHandled }: ContributorsWorkspaceProperties) {
  const t = useTranslation();
  const text = (key: string, values?: Record<string, string | number>) => t(`authors.${key}`, values);
  const { showToast } = useToast();
  const lists = useLoaded(projectId, () => readContributors(projectId));
  const { authors, links, mediaAssets } = lists.value ?? NOTHING;

  const [filter, setFilter] = useState(NO_FILTER);
  const [visibleCount, setVisibleCount] = useState(PAGE_SIZE);
  const [view, setView] = useState(rememberedView.read);
  const showAs = (chosen: typeof view) => {
    setView(chosen);
    rememberedView.write(chosen);
  };
  /** The contributor in the dialog: null for a new one, undefined while the dialog is closed. */
  const [edited, setEdited] = useState<ContributorRecord | null>();

  const books = useMemo(
    () => documents.filter(({ type }) => type === 'manuscript').sort(byTitle),
    [documents],
  );
  const titles = useMemo(() => linkBookTitles(links, books), [links, books]);
  // Deferred, so that typing into the search field stays fast while the list re-renders.
  const sought = useDeferredValue(filter.query);
  const found = useMemo(
    () =>
      searchContributors(
        authors.filter((author) => matchesContributorRole(author, filter.role)),
        sought,
        titles,
      ),
    [authors, filter.role, sought, titles],
  );
  const narrow = (change: Partial<ContributorFilter>) => {
    setFilter({ ...filter, ...change });
    setVisibleCount(PAGE_SIZE);
  };

  useFocusRequest(focusId, lists, (author) => {
    if (author) setEdited(author);
    else showToast(t('tags.unavailable'), 'error');
    onFocusHandled();
  });

  /** Reloads the lists and closes the dialog. If that fails, it rejects, and the dialog shows the error. */
  async function reloadAndClose() {
    lists.replace(await readContributors(projectId));
    if (edited === null) narrow(NO_FILTER); // resets the filters, which could hide the new contributor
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
          <ContributorFilters
            {...{ filter, view }}
            count={found.length}
            onFilterChange={narrow}
            onViewChange={showAs}
          />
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
          onFailed={() => void lists.reload()}
          onChanged={reloadAndClose}
          onDeleted={async () => {
            await reloadAndClose();
            showToast(text('deleted'), 'success');
          }}
        />
      )}
    </div>
  );
}

const NOTHING = { authors: [], links: [], mediaAssets: [] };

/** Opens the contributor that another page asks for. If it isn't in the list, it may be new: reloads the list once. */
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
