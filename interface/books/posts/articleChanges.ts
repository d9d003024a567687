import { type ArticleStatus, fromArticleStatus } from '../../../shared/books/articleStatus';
import type { DocumentRecord } from '../../../shared/records';

// Only what changes is sent. A title sent along with a status, or a text along with either, would take back whatever
// was saved since the list was read.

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
