import type { enProjectTypes } from '../en/projectTypes';

export const elProjectTypes: typeof enProjectTypes = {
  novel: 'Μυθιστόρημα / λογοτεχνία',
  novelDesc: 'Μεγάλη αφηγηματική φόρμα, με βιβλία και κεφάλαια.',
  nonfiction: 'Μη μυθοπλασία',
  nonfictionDesc: 'Βιβλία και κεφάλαια για κείμενα γνώσεων.',
  blog: 'Blog',
  blogDesc: 'Αναρτήσεις και σειρές για blog και άρθρα.',
  newsletter: 'Newsletter',
  newsletterDesc: 'Τεύχη και εκδόσεις.',
  serial: 'Ιστορία σε συνέχειες',
  serialDesc: 'Επεισόδια και σειρές που συνεχίζονται.',
  other: 'Άλλο',
  otherDesc: 'Ευέλικτες ονομασίες για κάθε συγγραφικό έργο.',
};
