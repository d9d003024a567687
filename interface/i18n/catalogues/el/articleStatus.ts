import type { enArticleStatus } from '../en/articleStatus';

export const elArticleStatus: typeof enArticleStatus = {
  draft: 'Προσχέδιο',
  writing: 'Σε συγγραφή',
  completed: 'Ολοκληρώθηκε',
};
