export const enHomeWidgets = {
  compactStats: 'Workspace snapshot',
  authorRank: 'Author rank',
  momentum: 'Momentum',
  yourBooks: 'Your Books',
};
