import type { enManuscriptKinds } from '../en/manuscriptKinds';

export const elManuscriptKinds: typeof enManuscriptKinds = {
  novel: 'Μυθιστόρημα',
  novelDesc: 'Μεγάλη αφηγηματική φόρμα',
  series: 'Σειρά',
  seriesDesc: 'Λογοτεχνία σε πολλά βιβλία',
  kids: 'Παιδικό',
  kidsDesc: 'Λογοτεχνία για παιδιά',
  guidebook: 'Οδηγός',
  guidebookDesc: 'Πρακτικό βιβλίο γνώσεων',
  shortFiction: 'Διήγημα',
  shortFictionDesc: 'Νουβέλες και διηγήματα',
  memoir: 'Απομνημονεύματα',
  memoirDesc: 'Προσωπική αφήγηση',
  newsletter: 'Newsletter',
  newsletterDesc: 'Τεύχη και εκδόσεις',
  book: 'Βιβλίο',
};
