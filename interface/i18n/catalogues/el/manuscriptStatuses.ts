import type { enManuscriptStatuses } from '../en/manuscriptStatuses';

export const elManuscriptStatuses: typeof enManuscriptStatuses = {
  idea: 'Ιδέα',
  draft: 'Προσχέδιο',
  writing: 'Σε συγγραφή',
  published: 'Δημοσιευμένο',
};
