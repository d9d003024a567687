import { FileText, type LucideIcon, Newspaper, Pencil, Trash2 } from 'lucide-react';
import { memo, type ReactNode } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import { TagChip } from '../../storybible/tags';
import { Card, classes, IconButton, Row } from '../../ui';
import { ArticleStatusPicker } from './ArticleStatusPicker';
import styles from './PostItem.module.css';
import { estimateReadTimeMinutes, getArticleExcerpt, type PostsText } from './postsView';
import type { PostActions } from './usePostActions';

/** The properties of a post or newsletter issue in a list. */
export interface PostProperties {
  article: DocumentRecord;
  /** The title of the document that contains the post, e.g. its newsletter. */
  publicationTitle: string | null;
  /** Whether it is the selected document, which is highlighted. */
  selected: boolean;
  savingStatus: boolean;
  text: PostsText;
  actions: PostActions;
}

export const PostCard = memo(function PostCard(post: PostProperties) {
  return (
    <Card data-current={post.selected || undefined} className={classes(styles.post, styles.card)}>
      <Summary {...post} icon={Newspaper} />
      <PostItemActions {...post} />
    </Card>
  );
});

export const PostDetailCard = memo(function PostDetailCard(post: PostProperties) {
  const excerpt = getArticleExcerpt(post.article);
  return (
    <Card
      data-current={post.selected || undefined}
      className={classes(styles.post, styles.card, styles.detail)}
    >
      <Summary {...post} icon={Newspaper}>
        {excerpt && <p className={styles.excerpt}>{excerpt}</p>}
      </Summary>
      <PostItemActions {...post} />
    </Card>
  );
});

export const PostListRow = memo(function PostListRow(post: PostProperties) {
  return (
    <article data-current={post.selected || undefined} className={classes(styles.post, styles.row)}>
      <Summary {...post} icon={FileText} />
      <PostItemActions {...post} variant="row" />
    </article>
  );
});

/** The title's button covers the whole item; the other buttons lie on top of it. */
function Summary({
  article: { id, title, subtitle, wordCount, canonicalTags = [] },
  publicationTitle,
  actions,
  icon: Icon,
  children,
}: PostProperties & { icon: LucideIcon; children?: ReactNode }) {
  return (
    <div className={styles.summary}>
      <Icon />
      {publicationTitle && <p className={styles.publication}>{publicationTitle}</p>}
      <h3>
        <button type="button" onClick={() => actions.open(id)}>
          {title}
        </button>
      </h3>
      {subtitle && <p className={styles.subtitle}>{subtitle}</p>}
      {children}
      {canonicalTags.length > 0 && (
        <p className={styles.tags}>
          {canonicalTags.slice(0, 3).map((tag) => (
            <TagChip key={tag.id} tag={tag} />
          ))}
        </p>
      )}
      <PostReadingStats wordCount={wordCount} />
    </div>
  );
}

function PostReadingStats({ wordCount }: { wordCount: number }) {
  const t = useTranslation();
  const minutes = estimateReadTimeMinutes(wordCount);
  return (
    <p className="meta number">
      {t('editor.panel.words', { count: wordCount.toLocaleString(getDateLocale()) })}
      {minutes > 0 && ` · ${t('misc.posts.readTimeShort', { count: minutes })}`}
    </p>
  );
}

/** The status and the buttons of a card or row. */
function PostItemActions({ variant = 'card', ...post }: PostProperties & { variant?: 'card' | 'row' }) {
  return (
    <div className={classes(styles.actions, variant === 'card' && styles.strip)}>
      <PostStatus {...post} />
      <RenameAndDelete {...post} />
    </div>
  );
}

export const PostStatus = ({ article, savingStatus, actions }: PostProperties) => (
  <ArticleStatusPicker
    compact
    status={article.status}
    disabled={savingStatus}
    onChange={(status) => actions.changeStatus(article, status)}
  />
);

export function RenameAndDelete({ article, text, actions }: PostProperties) {
  const { id, title } = article;
  return (
    <>
      <IconButton
        icon={Pencil}
        label={text('renameIssue', { title })}
        onClick={() => actions.rename(article)}
      />
      <IconButton icon={Trash2} label={text('deleteArticle', { title })} onClick={() => actions.remove(id)} />
    </>
  );
}

/** A post in the list of its series. */
export const IssueRow = memo(function IssueRow(post: PostProperties) {
  const { article, selected, actions } = post;
  const t = useTranslation();
  return (
    <Row
      icon={FileText}
      end={t('editor.panel.wordsShort', { count: article.wordCount.toLocaleString(getDateLocale()) })}
      current={selected}
      onClick={() => actions.open(article.id)}
      actions={<PostItemActions {...post} variant="row" />}
    >
      {article.title}
    </Row>
  );
});
