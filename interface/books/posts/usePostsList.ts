import { useLayoutEffect, useMemo } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import type { PostsPageProperties } from './PostsPage';
import { ALL_PUBLICATIONS, usePostsChoices } from './postsChoices';
import { collectPosts, collectSeries, matchesStatusFilter, sortArticles } from './postsView';

/** The posts and series of a page, filtered and sorted as the author has chosen. */
export function usePostsList({
  variant,
  documents,
  projectId,
  selectedDocumentId,
  showSeries,
}: PostsPageProperties) {
  const [choices, choose] = usePostsChoices(variant);
  const { filter, sort, publication } = choices;
  const all = useMemo(() => collectPosts(variant, documents), [variant, documents]);
  const series = useMemo(
    () => (showSeries ? collectSeries(variant, documents) : []),
    [showSeries, variant, documents],
  );
  const publications = variant === 'newsletter' ? series.map(({ manuscript }) => manuscript) : [];

  // The chosen newsletter was deleted, or belongs to another project.
  const isGone = publication !== ALL_PUBLICATIONS && !publications.some(({ id }) => id === publication);
  useLayoutEffect(() => {
    if (isGone && projectId) choose('publication', ALL_PUBLICATIONS);
  });

  // Opening a newsletter, e.g. from the search, filters by it. So does reopening this page while it is still selected.
  const selectedPublication = publications.find(({ id }) => id === selectedDocumentId)?.id;
  useLayoutEffect(() => {
    if (selectedPublication) choose('publication', selectedPublication);
  }, [selectedPublication]);

  /** Applies the chosen status filter and order. */
  const arrange = (items: DocumentRecord[]) =>
    sortArticles(
      items.filter((item) => matchesStatusFilter(item, filter)),
      sort,
    );
  const found = arrange(
    publication === ALL_PUBLICATIONS ? all : all.filter(({ parentId }) => parentId === publication),
  );
  return { choices, choose, all, series, publications, found, arrange };
}
export type PostsList = ReturnType<typeof usePostsList>;
