import { memo } from 'react';
import type { Terminology } from '../../../shared/records';
import { getDateLocale } from '../../i18n';
import { classes } from '../../ui';
import { type PostProperties, PostStatus, RenameAndDelete } from './PostItem';
import styles from './PostTable.module.css';
import type { PostsText, PostsVariant } from './postsView';

export function PostTable({
  posts,
  variant,
  terms,
  text,
}: {
  posts: PostProperties[];
  variant: PostsVariant;
  terms: Terminology;
  text: PostsText;
}) {
  const hasPublications = variant === 'newsletter';
  return (
    <table className={classes(styles.table, hasPublications && styles.withPublications)}>
      <thead className="caps">
        <tr>
          <th>{terms.chapter}</th>
          {hasPublications && <th>{terms.manuscript}</th>}
          <th>{text('statusColumn')}</th>
          <th className={styles.words}>{text('words')}</th>
          <th className={styles.actions}>{text('actionsColumn')}</th>
        </tr>
      </thead>
      <tbody>
        {posts.map((post) => (
          <PostTableRow key={post.article.id} {...post} hasPublication={hasPublications} />
        ))}
      </tbody>
    </table>
  );
}

const PostTableRow = memo(function PostTableRow({
  hasPublication,
  ...post
}: PostProperties & { hasPublication: boolean }) {
  const { article, publicationTitle, selected, actions } = post;
  return (
    <tr data-current={selected || undefined} className={styles.row}>
      <td>
        <button type="button" onClick={() => actions.open(article.id)} className={styles.title}>
          {article.title}
        </button>
      </td>
      {hasPublication && <td>{publicationTitle ?? '—'}</td>}
      <td className={styles.status}>
        <PostStatus {...post} />
      </td>
      <td className={styles.words}>{article.wordCount.toLocaleString(getDateLocale())}</td>
      <td className={styles.actions}>
        <RenameAndDelete {...post} />
      </td>
    </tr>
  );
});
