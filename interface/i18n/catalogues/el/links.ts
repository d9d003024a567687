import type { enLinks } from '../en/links';

export const elLinks: typeof enLinks = {
  title: 'Συνδέσεις',
  link: 'Σύνδεση',
  addLink: 'Προσθήκη σύνδεσης',
  cancel: 'Ακύρωση',
  loading: 'Φόρτωση συνδέσεων…',
  empty:
    'Δεν υπάρχουν ακόμη συνδέσεις. Συνδέστε αυτό το στοιχείο με βιβλία, χαρακτήρες, τοποθεσίες ή γεγονότα.',
  searchTarget: 'Με τι θα συνδεθεί;',
  optionalLabel: 'Ονομασία, προαιρετικά (π.χ. οπτική γωνία, πρωτοεμφανίζεται)',
  removeLink: 'Αφαίρεση σύνδεσης',
  removeConfirm: 'Να αφαιρεθεί αυτή η σύνδεση;',
  createFailed: 'Η σύνδεση δεν δημιουργήθηκε.',
  noDate: 'Χωρίς ημερομηνία',
  relations: {
    related: 'Σχετίζεται με',
    appears_in: 'Εμφανίζεται σε',
    references: 'Αναφέρεται σε',
    about: 'Έχει θέμα',
    part_of: 'Είναι μέρος από',
  },
  targetTypes: {
    document: 'Έγγραφο',
    character: 'Χαρακτήρας',
    location: 'Τοποθεσία',
    timeline_event: 'Γεγονός',
  },
  fallbacks: {
    character: 'Χαρακτήρας',
    location: 'Τοποθεσία',
    timelineEvent: 'Γεγονός',
    document: 'Έγγραφο',
    related: 'Σχετικό',
  },
  storyLinks: {
    title: 'Συνδέσεις της ιστορίας',
    characters: 'Χαρακτήρες',
    locations: 'Τοποθεσίες',
    events: 'Γεγονότα',
    openAll: 'Άνοιγμα όλων',
    noCharacters: 'Δεν έχετε συνδέσει χαρακτήρες ακόμη.',
    noLocations: 'Δεν έχετε συνδέσει τοποθεσίες ακόμη.',
    noEvents: 'Δεν έχετε συνδέσει γεγονότα ακόμη.',
    moreInSidebar: '+{count} ακόμη στην πλαϊνή στήλη',
  },
};
