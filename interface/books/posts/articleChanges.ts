import { type ArticleStatus, fromArticleStatus } from '../../../shared/books/articleStatus';
import type { DocumentRecord } from '../../../shared/records';
import { saveTexts } from '../../session/unsavedWork';

// Only the changed field of a post is sent: the record in the list may be outdated, and its other fields would
// overwrite newer values. A text that is still being saved is waited for, because it is sent with its old fields.

export async function saveArticleStatus(
  { id }: DocumentRecord,
  status: ArticleStatus,
): Promise<DocumentRecord[]> {
  await saveTexts();
  const answer = await window.lorewick.documents.saveDocument({ id, status: fromArticleStatus(status) });
  return [answer.document];
}

export async function saveArticleTitle({ id }: DocumentRecord, title: string): Promise<DocumentRecord[]> {
  await saveTexts();
  const answer = await window.lorewick.documents.saveDocument({ id, title });
  return [answer.document];
}
