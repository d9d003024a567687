import { FileText, Mail, Newspaper, Plus } from 'lucide-react';
import { useCallback } from 'react';
import { isArticleCompleted } from '../../../shared/books/articleStatus';
import { sumWords } from '../../../shared/books/bookStructure';
import type { DocumentRecord, FirstBookInput, Terminology } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import type { Gets } from '../../session/pageProperties';
import { Button, EmptyState, PageHead } from '../../ui';
import page from '../../ui/pages.module.css';
import { FeaturedSeries } from './FeaturedSeries';
import { PostCard, PostDetailCard, PostListRow, type PostProperties } from './PostItem';
import styles from './PostsPage.module.css';
import { PostsToolbar } from './PostsToolbar';
import { PostTable } from './PostTable';
import { getPublicationTitle, type PostsText, pageCopyKey } from './postsView';
import { usePostActions } from './usePostActions';
import { usePostCreation } from './usePostCreation';
import { usePostsList } from './usePostsList';
import { useProgressiveList } from './useProgressiveList';

export interface PostsPageProperties
  extends Gets<'onCreateChapter' | 'onSelectDocument' | 'onDeleteDocument' | 'onDocumentsChanged'> {
  variant: 'blog' | 'newsletter';
  documents: DocumentRecord[];
  terms: Terminology;
  projectId: string | null;
  selectedDocumentId: string | null;
  showSeries: boolean;
  onCreateArticle(): Promise<void> | void;
  /** Only given for newsletters. */
  onCreateIssue?(publicationId: string): Promise<void>;
  onCreateManuscript(input?: Partial<FirstBookInput>): Promise<void>;
}

const ITEMS = { grid: PostCard, list: PostListRow, detail: PostDetailCard };

/** The posts of a blog with its series, or the issues of newsletters. */
export function PostsPage(properties: PostsPageProperties) {
  const { variant, documents, terms, projectId, selectedDocumentId } = properties;
  const t = useTranslation();
  const text = useCallback<PostsText>(
    (key, values) => t(`misc.${pageCopyKey(variant)}.${key}`, values),
    [t, variant],
  );
  const isBlog = variant === 'blog';
  const icon = isBlog ? Newspaper : Mail;
  const list = usePostsList(properties);
  const { choices, choose, all, series, publications, found } = list;
  const { needsNewsletter, createIssue, createButtons, creationDialog } = usePostCreation(
    text,
    list,
    properties,
  );
  const { actions, savingStatusId, renameDialog } = usePostActions(text, properties);
  const post = (article: DocumentRecord): PostProperties => ({
    article,
    publicationTitle: getPublicationTitle(article, documents),
    selected: article.id === selectedDocumentId,
    savingStatus: article.id === savingStatusId,
    text,
    actions,
  });

  const rendered = useProgressiveList(found, 24);
  const Item = choices.view === 'table' ? null : ITEMS[choices.view];
  const completed = all.filter(({ status }) => isArticleCompleted(status)).length;
  const words = sumWords(found) + (isBlog ? sumWords(series.flatMap(({ items }) => items)) : 0);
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
            {choices.filter === 'active' && completed > 0 && text('completedHidden', { count: completed })}
            {` · ${t('editor.panel.words', { count: words.toLocaleString(getDateLocale()) })}`}
          </>
        }
      >
        {createButtons('accent')}
      </PageHead>
      {/* Issues can exist without any newsletter. The filters that may hide them must stay available. */}
      {(!needsNewsletter || all.length > 0) && (
        <PostsToolbar choices={choices} onChoose={choose} publications={publications} text={text} />
      )}
      <FeaturedSeries {...{ list, post, text }} page={properties} />
      {found.length > 0 ? (
        <section className={styles.block}>
          <h2>{text(isBlog ? 'latestPosts' : 'latestIssues')}</h2>
          {Item ? (
            <div className={styles[choices.view]}>
              {rendered.map((article) => (
                <Item key={article.id} {...post(article)} />
              ))}
            </div>
          ) : (
            <PostTable posts={rendered.map(post)} {...{ variant, terms, text }} />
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
      {creationDialog}
      {renameDialog}
    </div>
  );
}
