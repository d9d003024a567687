import type { Terminology } from '../../../shared/records';
import { type PostProperties, PostStatus, type PostsText, RenameAndDelete } from './PostItem';
import styles from './PostTable.module.css';
import type { PostsVariant } from './postsView';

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
    <table className={styles.table}>
      <thead className="caps">
        <tr>
          <th>{terms.chapter}</th>
          {hasPublications && <th>{terms.manuscript}</th>}
          <th>{text('statusColumn')}</th>
          <th>{text('words')}</th>
          <th>{text('actionsColumn')}</th>
        </tr>
      </thead>
      <tbody>
        {posts.map((post) => (
          <tr key={post.article.id} data-current={post.selected || undefined}>
            <td>
              <button type="button" onClick={post.onSelect}>
                {post.article.title}
              </button>
            </td>
            {hasPublications && <td>{post.publicationTitle ?? '—'}</td>}
            <td>
              <PostStatus {...post} />
            </td>
            <td>{post.article.wordCount.toLocaleString()}</td>
            <td>
              <RenameAndDelete {...post} />
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
