export const enArticlePublication = {
  none: 'None',
  medium: 'Medium',
  personalBlog: 'Personal Blog',
  guestPost: 'Guest Post',
};
