/*
 * Converts between the three article statuses and the document statuses that are stored, in both
 * directions, and reads a missing publication target as 'none'.
 */
import type { DocumentStatus, PublicationTarget } from '../records';

/** The statuses of blog posts and newsletter issues. `fromArticleStatus` returns what is stored for them. */
export const ARTICLE_STATUSES = ['draft', 'writing', 'completed'] as const;
export type ArticleStatus = (typeof ARTICLE_STATUSES)[number];

/**
 * Expects a stored status. Both 'final' and 'archived' become 'completed', which is stored as
 * 'final', so a round trip turns 'archived' into 'final'.
 */
export function toArticleStatus(status: string): ArticleStatus {
  if (status === 'revision') return 'writing';
  return status === 'final' || status === 'archived' ? 'completed' : 'draft';
}

export function fromArticleStatus(status: ArticleStatus): DocumentStatus {
  if (status === 'writing') return 'revision';
  return status === 'completed' ? 'final' : 'draft';
}

export const isArticleCompleted = (status: string): boolean => toArticleStatus(status) === 'completed';

export const normalizeArticlePublicationTarget = (target: PublicationTarget | null): PublicationTarget =>
  target ?? 'none';
