import type { DocumentRecord } from '../../../shared/records';
import { classes } from '../../ui';
import type { PostProperties } from './PostItem';
import type { PostsPageProperties } from './PostsPage';
import styles from './PostsPage.module.css';
import { newestSeriesFirst, type PostsText } from './postsView';
import { BlogSeriesCard, NewsletterPublicationCard } from './SeriesCard';
import type { PostsList } from './usePostsList';
import { useProgressiveList } from './useProgressiveList';

/** The series of a blog with their posts, or the newsletters. */
export function FeaturedSeries({
  list: { series, arrange, choices, choose },
  page,
  post,
  text,
}: {
  list: PostsList;
  page: PostsPageProperties;
  post(article: DocumentRecord): PostProperties;
  text: PostsText;
}) {
  const { terms, selectedDocumentId } = page;
  const isBlog = page.variant === 'blog';
  const rendered = useProgressiveList(series, 12);
  if (series.length === 0) return null;
  return (
    <section className={classes(styles.block, styles.featured)}>
      <h2>{text(isBlog ? 'featuredSeries' : 'featuredNewsletters')}</h2>
      <div className={isBlog ? styles.series : styles.publications}>
        {isBlog
          ? rendered.map(({ manuscript, items }) => (
              <BlogSeriesCard
                key={manuscript.id}
                manuscript={manuscript}
                posts={arrange(items).map(post)}
                selected={manuscript.id === selectedDocumentId}
                terms={terms}
                onOpen={() => page.onSelectDocument(manuscript.id)}
                onCreateChapter={() => void page.onCreateChapter(manuscript.id)}
              />
            ))
          : newestSeriesFirst(series).map(({ manuscript, items }) => (
              <NewsletterPublicationCard
                key={manuscript.id}
                manuscript={manuscript}
                issues={items}
                selected={manuscript.id === choices.publication}
                terms={terms}
                onSelect={() => choose('publication', manuscript.id)}
                onCreateIssue={() => void page.onCreateIssue?.(manuscript.id)}
              />
            ))}
      </div>
    </section>
  );
}
