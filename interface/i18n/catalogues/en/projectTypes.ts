export const enProjectTypes = {
  novel: 'Novel / Fiction',
  novelDesc: 'Long-form fiction with books and chapters.',
  nonfiction: 'Non-fiction',
  nonfictionDesc: 'Books and chapters for factual writing.',
  blog: 'Blog',
  blogDesc: 'Posts and series for blogs and articles.',
  newsletter: 'Newsletter',
  newsletterDesc: 'Issues and publications.',
  serial: 'Serial fiction',
  serialDesc: 'Episodic releases and ongoing series.',
  other: 'Other',
  otherDesc: 'Flexible labels for any writing project.',
};
