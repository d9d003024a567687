import type { enHomeWidgets } from '../en/homeWidgets';

export const elHomeWidgets: typeof enHomeWidgets = {
  compactStats: 'Ο χώρος εργασίας με μια ματιά',
  authorRank: 'Συγγραφική βαθμίδα',
  momentum: 'Ρυθμός γραφής',
  yourBooks: 'Τα βιβλία σας',
};
