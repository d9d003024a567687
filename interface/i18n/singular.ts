/** The texts count in the plural. These nouns take the singular where the number before them is 1. */
const SINGULARS: Record<string, string> = {
  authors: 'author',
  books: 'book',
  chapters: 'chapter',
  characters: 'character',
  connections: 'connection',
  contributors: 'contributor',
  days: 'day',
  documents: 'document',
  entities: 'entity',
  errors: 'error',
  events: 'event',
  hours: 'hour',
  images: 'image',
  issues: 'issue',
  items: 'item',
  links: 'link',
  locations: 'location',
  matches: 'match',
  milestones: 'milestone',
  minutes: 'minute',
  missions: 'mission',
  newsletters: 'newsletter',
  notes: 'note',
  organizations: 'organization',
  references: 'reference',
  secrets: 'secret',
  sessions: 'session',
  suggestions: 'suggestion',
  times: 'time',
  uses: 'use',
  warnings: 'warning',
  words: 'word',
  αντικείμενα: 'αντικείμενο',
  αποτελέσματα: 'αποτέλεσμα',
  αποστολές: 'αποστολή',
  βιβλία: 'βιβλίο',
  γεγονότα: 'γεγονός',
  έγγραφα: 'έγγραφο',
  εικόνες: 'εικόνα',
  ετικέτες: 'ετικέτα',
  ημέρες: 'ημέρα',
  κεφάλαια: 'κεφάλαιο',
  λέξεις: 'λέξη',
  λεπτά: 'λεπτό',
  μνείες: 'μνεία',
  μυστικά: 'μυστικό',
  οργανώσεις: 'οργάνωση',
  ορόσημα: 'ορόσημο',
  προειδοποιήσεις: 'προειδοποίηση',
  προτάσεις: 'πρόταση',
  σημειώσεις: 'σημείωση',
  στοιχεία: 'στοιχείο',
  συγγραφείς: 'συγγραφέας',
  συνδέσεις: 'σύνδεση',
  συνεδρίες: 'συνεδρία',
  συντελεστές: 'συντελεστής',
  σφάλματα: 'σφάλμα',
  τοποθεσίες: 'τοποθεσία',
  υποτοποθεσίες: 'υποτοποθεσία',
  φορές: 'φορά',
  χαρακτήρες: 'χαρακτήρας',
  χρήσεις: 'χρήση',
};

/** "{count} words" becomes "{count} word" when `isOne` says so of "count". */
export const takeSingulars = (template: string, isOne: (name: string) => boolean): string =>
  template.replace(/\{(\w+)\} (\p{L}+)/gu, (whole, name: string, noun: string) =>
    isOne(name) ? `{${name}} ${nounFor(1, noun)}` : whole,
  );

/** For a noun that is drawn apart from its number. */
export function nounFor(count: number, plural: string): string {
  // The table is in lower case, so "Characters" is looked up as "characters".
  const key = plural.toLowerCase();
  // Every count except 1 keeps the plural, including 0 and fractions. So does a noun that is not
  // in the table; the own-property check keeps inherited names such as "constructor" from
  // matching.
  if (count !== 1 || !Object.hasOwn(SINGULARS, key)) return plural;
  // The first letter comes from the given plural and the rest from the singular, which keeps the
  // capital: "Characters" gives "C" + "haracter". This works only while both forms in the table
  // begin with the same letter, so a noun whose first letter changes, or gains or loses an accent,
  // can't simply be added. A word in capitals keeps only its first one: "WORDS" becomes "Word".
  return `${plural[0]}${SINGULARS[key]?.slice(1)}`;
}
