export const enArticleStatus = {
  draft: 'Draft',
  writing: 'Writing',
  completed: 'Completed',
};
