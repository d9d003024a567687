import { type ArticleStatus, fromArticleStatus } from '../../../shared/books/articleStatus';
import type { DocumentRecord } from '../../../shared/records';

// Only the changed field of a post is sent: the record in the list may be outdated, and its other fields would
// overwrite newer values.

export async function saveArticleStatus(
  { id }: DocumentRecord,
  status: ArticleStatus,
): Promise<DocumentRecord[]> {
  const answer = await window.lorewick.documents.saveDocument({ id, status: fromArticleStatus(status) });
  return [answer.document];
}

export async function saveArticleTitle({ id }: DocumentRecord, title: string): Promise<DocumentRecord[]> {
  const answer = await window.lorewick.documents.saveDocument({ id, title });
  return [answer.document];
}
