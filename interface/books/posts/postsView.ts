/** What the pages of posts and newsletter issues show, and in which order. */
import { ARTICLE_STATUSES, isArticleCompleted, toArticleStatus } from '../../../shared/books/articleStatus';
import {
  collectNewsletterIssues,
  collectNewsletterPublicationIssues,
  collectNewsletterPublications,
  isBlogArticle,
  matchesManuscriptSectionVariant,
} from '../../../shared/books/classification';
import { documentIndex } from '../../../shared/books/documentBooks';
import type { DocumentRecord } from '../../../shared/records';
import { htmlToText } from '../../../shared/text/htmlToText';
import type { Translator } from '../../i18n';
import type { ManuscriptOrder } from '../library/manuscriptOrder';

export type PostsVariant = 'blog' | 'newsletter';

/** The part of the translation keys that differs between the pages of posts and of newsletter issues. */
type PostsCopyKey = 'posts' | 'newsletters';
export const pageCopyKey = (variant: PostsVariant): PostsCopyKey =>
  variant === 'newsletter' ? 'newsletters' : 'posts';

/** Translates a text of the page, given only the last part of its key. */
export type PostsText = Translator;

/** "active" is everything that isn't completed. */
export const statusFilterValues = ['all', 'active', ...ARTICLE_STATUSES] as const;
export type StatusFilter = (typeof statusFilterValues)[number];

export const POSTS_VIEWS = ['grid', 'list', 'detail', 'table'] as const;
export type PostsViewMode = (typeof POSTS_VIEWS)[number];

export type PostsOrder = ManuscriptOrder;

/** A newsletter with its issues, or a book whose chapters are posts. */
export interface Series {
  manuscript: DocumentRecord;
  items: DocumentRecord[];
}

export const collectPosts = (
  variant: PostsVariant,
  documents: readonly DocumentRecord[],
): DocumentRecord[] =>
  variant === 'newsletter' ? collectNewsletterIssues(documents) : documents.filter(isBlogArticle);

export function collectSeries(variant: PostsVariant, documents: readonly DocumentRecord[]): Series[] {
  if (variant === 'newsletter')
    return collectNewsletterPublications(documents).map((manuscript) => ({
      manuscript,
      items: collectNewsletterPublicationIssues(manuscript.id, documents),
    }));
  const series = new Map<string | null, Series>();
  for (const document of documents)
    if (document.type === 'manuscript' && matchesManuscriptSectionVariant(document, 'books'))
      series.set(document.id, { manuscript: document, items: [] });
  for (const document of documents)
    if (document.type === 'chapter') series.get(document.parentId)?.items.push(document);
  return [...series.values()];
}

export function matchesStatusFilter({ status }: DocumentRecord, filter: StatusFilter): boolean {
  if (filter === 'all') return true;
  return filter === 'active' ? !isArticleCompleted(status) : toArticleStatus(status) === filter;
}

const changedAt = ({ updatedAt }: DocumentRecord): number => Date.parse(updatedAt) || 0;

/** Items changed at the same time keep their relative order in both directions. */
export function sortArticles(items: readonly DocumentRecord[], order: PostsOrder): DocumentRecord[] {
  const direction = order === 'newest' ? -1 : 1;
  return items.toSorted((left, right) => direction * (changedAt(left) - changedAt(right)));
}

export const newestSeriesFirst = (series: readonly Series[]): Series[] =>
  series.toSorted((left, right) => changedAt(right.manuscript) - changedAt(left.manuscript));

export const getPublicationTitle = (
  { parentId }: DocumentRecord,
  documents: readonly DocumentRecord[],
): string | null => (parentId === null ? null : (documentIndex(documents)(parentId)?.title ?? null));

const WORDS_PER_MINUTE = 200;

export const estimateReadTimeMinutes = (wordCount: number): number =>
  wordCount > 0 ? Math.ceil(wordCount / WORDS_PER_MINUTE) : 0;

const EXCERPT_LENGTH = 180;

export function getArticleExcerpt({ content }: Pick<DocumentRecord, 'content'>): string | null {
  const text = htmlToText(content);
  return (text.length > EXCERPT_LENGTH ? `${text.slice(0, EXCERPT_LENGTH - 3)}…` : text) || null;
}
