export const enManuscriptStatuses = {
  idea: 'Idea',
  draft: 'Draft',
  writing: 'Writing',
  published: 'Published',
};
