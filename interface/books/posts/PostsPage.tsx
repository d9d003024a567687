import { FileText, Folders, Mail, Newspaper, Plus } from 'lucide-react';
import { useCallback, useDeferredValue, useLayoutEffect, useMemo, useState } from 'react';
import { isArticleCompleted } from '../../../shared/books/articleStatus';
import { sumWords } from '../../../shared/books/bookStructure';
import type { DocumentRecord, FirstBookInput, Terminology } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import type { Gets } from '../../session/pageProperties';
import { Button, classes, EmptyState, PageHead } from '../../ui';
import page from '../../ui/pages.module.css';
import { CreateBookDialog } from '../kinds/CreateBookDialog';
import { ChoosePublicationDialog } from './ChoosePublicationDialog';
import { PostCard, PostDetailCard, PostListRow, type PostProperties } from './PostItem';
import styles from './PostsPage.module.css';
import { PostsToolbar } from './PostsToolbar';
import { PostTable } from './PostTable';
import { ALL_PUBLICATIONS, usePostsChoices } from './postsChoices';
import {
  collectPosts,
  collectSeries,
  getPublicationTitle,
  matchesStatusFilter,
  newestSeriesFirst,
  type PostsText,
  pageCopyKey,
  sortArticles,
} from './postsView';
import { BlogSeriesCard, NewsletterPublicationCard } from './SeriesCard';
import { usePostActions } from './usePostActions';

export interface PostsPageProperties
  extends Gets<'onCreateChapter' | 'onSelectDocument' | 'onDeleteDocument' | 'onDocumentsChanged'> {
  variant: 'blog' | 'newsletter';
  documents: DocumentRecord[];
  terms: Terminology;
  projectId: string | null;
  selectedDocumentId: string | null;
  showSeries: boolean;
  onCreateArticle(): Promise<void> | void;
  /** Newsletters only. */
  onCreateIssue?(publicationId: string): Promise<void>;
  onCreateManuscript(input?: Partial<FirstBookInput>): Promise<void>;
}

/** What a large window shows at first. The rest follows while one looks: the page opens at once, however long it is. */
const FIRST = { series: 12, items: 24 };

const ITEMS = { grid: PostCard, list: PostListRow, detail: PostDetailCard };

/** The posts of a blog with its series, or the issues of newsletters. */
export function PostsPage({
  variant,
  documents,
  terms,
  projectId,
  selectedDocumentId,
  showSeries,
  onCreateArticle,
  onCreateIssue,
  onCreateChapter,
  onCreateManuscript,
  ...changes
}: PostsPageProperties) {
  const t = useTranslation();
  const text = useCallback<PostsText>(
    (key, values) => t(`misc.${pageCopyKey(variant)}.${key}`, values),
    [t, variant],
  );
  const isBlog = variant === 'blog';
  const icon = isBlog ? Newspaper : Mail;
  const [choices, choose] = usePostsChoices(variant);
  const { view, filter, sort, publication } = choices;
  const { actions, savingStatusId, renameDialog } = usePostActions(text, changes);
  const [opened, setOpened] = useState<'new newsletter' | 'choose newsletter' | null>(null);

  const all = useMemo(() => collectPosts(variant, documents), [variant, documents]);
  const series = useMemo(
    () => (showSeries ? collectSeries(variant, documents) : []),
    [showSeries, variant, documents],
  );
  const publications = isBlog ? [] : series.map(({ manuscript }) => manuscript);
  const arrange = (items: DocumentRecord[]) =>
    sortArticles(
      items.filter((item) => matchesStatusFilter(item, filter)),
      sort,
    );
  const found = arrange(
    publication === ALL_PUBLICATIONS ? all : all.filter(({ parentId }) => parentId === publication),
  );
  const completed = all.filter(({ status }) => isArticleCompleted(status)).length;
  const words = sumWords(found) + (isBlog ? sumWords(series.flatMap(({ items }) => items)) : 0);

  // The newsletter was deleted, or belongs to another project.
  const isGone = publication !== ALL_PUBLICATIONS && !publications.some(({ id }) => id === publication);
  useLayoutEffect(() => {
    if (isGone && projectId) choose('publication', ALL_PUBLICATIONS);
  });

  // A newsletter that was found by the search is shown with its issues, until the author chooses another.
  const selectedPublication = publications.find(({ id }) => id === selectedDocumentId)?.id;
  useLayoutEffect(() => {
    if (selectedPublication) choose('publication', selectedPublication);
  }, [selectedPublication]);

  function createIssue() {
    const [first, ...others] = publications;
    if (!first) return setOpened('new newsletter');
    if (others.length > 0 && publication === ALL_PUBLICATIONS) return setOpened('choose newsletter');
    void onCreateIssue?.(others.length > 0 ? publication : first.id);
  }

  const post = (article: DocumentRecord): PostProperties => ({
    article,
    publicationTitle: getPublicationTitle(article, documents),
    selected: article.id === selectedDocumentId,
    savingStatus: article.id === savingStatusId,
    text,
    actions,
  });

  /** An issue needs a newsletter, so that is what comes first. */
  const needsNewsletter = !isBlog && publications.length === 0;
  const createButtons = (tone: 'accent' | 'ghost') => (
    <>
      {showSeries && (
        <Button
          tone={needsNewsletter ? tone : 'ghost'}
          icon={isBlog ? Folders : Plus}
          disabled={!projectId}
          onClick={() => void (isBlog ? onCreateManuscript() : setOpened('new newsletter'))}
        >
          {isBlog ? text('newSeries') : terms.newManuscript}
        </Button>
      )}
      <Button
        tone={needsNewsletter ? 'ghost' : tone}
        icon={Plus}
        disabled={!projectId || needsNewsletter}
        onClick={() => void (isBlog ? onCreateArticle() : createIssue())}
      >
        {text(isBlog ? 'newPost' : 'newIssue')}
      </Button>
    </>
  );

  const isWhole = useDeferredValue(true, false);
  const first = <Entry,>(entries: Entry[], count: number) => (isWhole ? entries : entries.slice(0, count));
  const shown = first(found, FIRST.items);
  const Item = view === 'table' ? null : ITEMS[view];
  const isEmpty = all.length === 0 && series.length === 0;
  const notice =
    all.length > 0
      ? text('noMatch')
      : isBlog
        ? text('noStandalone')
        : !needsNewsletter && text('noChaptersYet', { chapters: terms.chapters.toLowerCase() });

  return (
    <div className={page.content}>
      <PageHead
        icon={icon}
        eyebrow={text('eyebrow')}
        title={text('title')}
        line={
          <>
            {text('summary', { showing: found.length, total: all.length })}
            {filter === 'active' && completed > 0 && text('completedHidden', { count: completed })}
            {` · ${t('editor.panel.words', { count: words.toLocaleString(getDateLocale()) })}`}
          </>
        }
      >
        {createButtons('accent')}
      </PageHead>
      {/* Issues may outlive their newsletter; a filter that hides them must stay in reach. */}
      {(!needsNewsletter || all.length > 0) && (
        <PostsToolbar choices={choices} onChoose={choose} publications={publications} text={text} />
      )}

      {series.length > 0 && (
        <section className={classes(styles.block, styles.featured)}>
          <h2>{text(isBlog ? 'featuredSeries' : 'featuredNewsletters')}</h2>
          <div className={isBlog ? styles.series : styles.publications}>
            {isBlog
              ? first(series, FIRST.series).map(({ manuscript, items }) => (
                  <BlogSeriesCard
                    key={manuscript.id}
                    manuscript={manuscript}
                    posts={arrange(items).map(post)}
                    selected={manuscript.id === selectedDocumentId}
                    terms={terms}
                    onOpen={() => actions.open(manuscript.id)}
                    onCreateChapter={() => void onCreateChapter(manuscript.id)}
                  />
                ))
              : newestSeriesFirst(series).map(({ manuscript, items }) => (
                  <NewsletterPublicationCard
                    key={manuscript.id}
                    manuscript={manuscript}
                    issues={items}
                    selected={manuscript.id === publication}
                    terms={terms}
                    onSelect={() => choose('publication', manuscript.id)}
                    onCreateIssue={() => void onCreateIssue?.(manuscript.id)}
                  />
                ))}
          </div>
        </section>
      )}

      {found.length > 0 ? (
        <section className={styles.block}>
          <h2>{text(isBlog ? 'latestPosts' : 'latestIssues')}</h2>
          {Item ? (
            <div className={styles[view]}>
              {shown.map((article) => (
                <Item key={article.id} {...post(article)} />
              ))}
            </div>
          ) : (
            <PostTable posts={shown.map(post)} {...{ variant, terms, text }} />
          )}
        </section>
      ) : isEmpty && isBlog ? (
        <p className="meta">{notice}</p>
      ) : (
        notice && (
          <EmptyState
            icon={FileText}
            action={
              !isBlog &&
              all.length === 0 && (
                <Button icon={Plus} disabled={!projectId} onClick={createIssue}>
                  {text('newIssue')}
                </Button>
              )
            }
          >
            {notice}
          </EmptyState>
        )
      )}
      {isEmpty && (
        <EmptyState
          title={text('emptyTitle')}
          icon={icon}
          action={<div className={styles.create}>{createButtons('ghost')}</div>}
        >
          {text(isBlog ? 'emptyDesc' : 'emptyDescNoPublications')}
        </EmptyState>
      )}

      {opened === 'choose newsletter' && (
        <ChoosePublicationDialog
          publications={publications}
          onClose={() => setOpened(null)}
          onChoose={(id) => {
            setOpened(null);
            void onCreateIssue?.(id);
          }}
        />
      )}
      <CreateBookDialog
        open={opened === 'new newsletter'}
        variant="newsletter"
        projectId={projectId}
        defaultTitle={`${terms.manuscript} ${publications.length + 1}`}
        termsNewManuscript={terms.newManuscript}
        onClose={() => setOpened(null)}
        onCreate={onCreateManuscript}
      />
      {renameDialog}
    </div>
  );
}
