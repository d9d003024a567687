import { type ArticleStatus, fromArticleStatus } from '../../../shared/books/articleStatus';
import type { DocumentRecord } from '../../../shared/records';

// Only the changed field is sent. The record in the list may be outdated, and its other fields would overwrite what was
// saved since.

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
