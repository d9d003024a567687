import type { enDocumentLabels } from '../en/documentLabels';

export const elDocumentLabels: typeof enDocumentLabels = {
  imported: 'Εισαγμένο',
  part: 'Μέρος',
  section: 'Ενότητα',
  post: 'Ανάρτηση',
  note: 'Σημείωση',
  research: 'Έρευνα',
  scene: 'Σκηνή',
  document: 'Έγγραφο',
  manuscript: 'Χειρόγραφο',
  chapter: 'Κεφάλαιο',
  article: 'Άρθρο',
  character: 'Χαρακτήρας',
  location: 'Τοποθεσία',
  timeline: 'Γεγονός',
};
