import type { enArticlePublication } from '../en/articlePublication';

export const elArticlePublication: typeof enArticlePublication = {
  none: 'Πουθενά',
  medium: 'Medium',
  personalBlog: 'Προσωπικό blog',
  guestPost: 'Φιλοξενούμενο άρθρο',
};
