import type { ReleaseNoteEntry } from '../../session/store';

/** Short notes: one line for each change, in both languages. */
const release = (version: string, date: string, lines: [en: string, el: string][]): ReleaseNoteEntry => ({
  version,
  date,
  highlights: { en: lines.map(([line]) => line), el: lines.map(([, line]) => line) },
});

/** The lines of a Markdown text, without headings and formatting. */
const plainLines = (markdown: string) =>
  markdown
    .split('\n')
    .filter((line) => line && !line.startsWith('#'))
    .map((line) => line.replace(/^- |\*\*/g, ''));

/** Long notes as Markdown, with headings. */
const largeRelease = (
  version: string,
  date: string,
  markdown: Record<'en' | 'el', string>,
): ReleaseNoteEntry => ({
  version,
  date,
  highlights: { en: plainLines(markdown.en), el: plainLines(markdown.el) },
  markdown,
});

/** The notes of all versions, the newest first: its version is that of package.json. */
export const RELEASE_NOTES: readonly ReleaseNoteEntry[] = [
  largeRelease('0.1.24', '2026-10-26', {
    en: `A small update after the large one: help that answers, and backups that are harder to lose.

## Help
- **Search** reads every article to its end, and finds words without their accents.
- **Local AI** has a guide of its own, with models for computers from 8 to 48 GB of memory.
- **Diagnostics** for a support request can be copied with one button. They hold nothing you have written.

## Your data
- **Backups** can be copied to another drive straight from their list.
- **Recovery** restores the newest backup of the workspace you were writing in.
- **Deleting a workspace** is refused while its folder holds another one.`,
    el: `Μια μικρή ενημέρωση μετά τη μεγάλη: βοήθεια που απαντά και αντίγραφα ασφαλείας που δύσκολα χάνονται.

## Βοήθεια
- **Η αναζήτηση** διαβάζει κάθε άρθρο ως το τέλος και βρίσκει λέξεις και χωρίς τους τόνους τους.
- **Η τοπική ΤΝ** έχει δικό της οδηγό, με μοντέλα για υπολογιστές με μνήμη από 8 έως 48 GB.
- **Τα διαγνωστικά** για ένα αίτημα υποστήριξης αντιγράφονται με ένα κουμπί. Δεν περιέχουν τίποτα από όσα γράψατε.

## Τα δεδομένα σας
- **Τα αντίγραφα ασφαλείας** αντιγράφονται σε άλλον δίσκο απευθείας από τη λίστα τους.
- **Η ανάκτηση** επαναφέρει το νεότερο αντίγραφο του χώρου εργασίας στον οποίο γράφατε.
- **Η διαγραφή χώρου εργασίας** δεν επιτρέπεται όσο ο φάκελός του περιέχει έναν άλλον.`,
  }),
  largeRelease('0.1.23', '2026-10-22', {
    en: `The largest update so far. It touches every part of the way from a first idea to a finished book.

## Writing
- **Focus** hides everything but the page. Ctrl+Shift+F turns it on and off.
- **Separators** come in three forms, and each of them divides a chapter into scenes.
- **Drop caps** open a chapter the way printed books do.
- **Comments** stand in the panel beside your text and lead back to their words.
- **Chapter details** gather the stage, the scene role and the description of a chapter.
- **Mentions**: type @ to name a story entry, and it is linked to the chapter.

## Books
- **Import** takes a Markdown or Word manuscript and finds its parts and chapters.
- **Parts** take chapters that you drag into them in the writing sidebar.
- **Title pages** are made from the details of your book, or written by you.
- **Copyright pages** start from a text that fits your kind of book.
- **Full page images** can run to the edge of the paper.

## Preview and export
- **Preview** shows your book in three print sizes, on a phone, on a tablet and on an e-reader.
- **Book design** is kept for each book: font, page background, drop caps and image width.
- **Word and Markdown** are always there; HTML, PDF and ePUB are plugins.
- **ePUB** brings a table of contents for reading apps.
- **HTML** is one web page that opens in any browser.

## Story Bible
- **Locations** can lie inside other locations. Drag one to move it with everything in it.
- **Organizations and secrets** have pages of their own beside the locations.
- **Items** keep the history of the objects that matter.
- **Custom fields** hold what our forms don't ask for.
- **Character sheets** can be saved and printed.
- **Missing connections** lists who is named in a book but not linked to it.

## Library
- **References** keep words, phrases and excerpts that you want to use again.
- **Tags** gather related things from your whole workspace.
- **Media** keeps covers, portraits and reference images together.
- **Activity** brings back documents that you have deleted.

## AI, only if you want it
- **Story Memory** keeps facts for the assistant and is added only when you say so.
- **The line under the prompt** shows what goes along with a request.
- **Disable all AI** in Plugins switches everything off at once.

## Stats & Journey
- **The map** shows the milestones behind you and the ones ahead.
- **Levels** unlock new themes as you write.
- **The calendar** shows your words by day, month and year.

## Your data
- **Workspace Backup** holds your writing, your files and your journey in one folder.
- **Portable Export** writes a Markdown copy that other apps can read.
- **A safety copy** is made before a backup replaces your workspace.
- **The privacy policy** can be read without a connection, and analytics stay off until you turn them on.`,
    el: `Η μεγαλύτερη ενημέρωση ως τώρα. Αγγίζει όλη τη διαδρομή από την πρώτη ιδέα ως το τελειωμένο βιβλίο.

## Συγγραφή
- **Η λειτουργία συγκέντρωσης** κρύβει τα πάντα εκτός από τη σελίδα. Ενεργοποιείται και απενεργοποιείται με Ctrl+Shift+F.
- **Τα διαχωριστικά** έχουν τρεις μορφές, και καθένα χωρίζει ένα κεφάλαιο σε σκηνές.
- **Τα αρχιγράμματα** ανοίγουν ένα κεφάλαιο όπως στα τυπωμένα βιβλία.
- **Τα σχόλια** βρίσκονται στη στήλη δίπλα στο κείμενο και σας οδηγούν πίσω στις λέξεις τους.
- **Οι λεπτομέρειες κεφαλαίου** συγκεντρώνουν το στάδιο, τον ρόλο σκηνής και την περιγραφή του.
- **Μνείες**: πληκτρολογήστε @ για να ονομάσετε μια καταχώριση της ιστορίας, και συνδέεται με το κεφάλαιο.

## Βιβλία
- **Η εισαγωγή** δέχεται χειρόγραφο Markdown ή Word και βρίσκει τα μέρη και τα κεφάλαιά του.
- **Τα μέρη** δέχονται κεφάλαια που σύρετε μέσα τους στην πλαϊνή στήλη συγγραφής.
- **Οι σελίδες τίτλου** φτιάχνονται από τα στοιχεία του βιβλίου σας ή γράφονται από εσάς.
- **Οι σελίδες πνευματικών δικαιωμάτων** ξεκινούν από ένα κείμενο που ταιριάζει στο είδος του βιβλίου σας.
- **Οι ολοσέλιδες εικόνες** μπορούν να φτάνουν ως την άκρη του χαρτιού.

## Προεπισκόπηση και εξαγωγή
- **Η προεπισκόπηση** δείχνει το βιβλίο σας σε τρία μεγέθη εκτύπωσης, σε τηλέφωνο, σε τάμπλετ και σε e-reader.
- **Η σχεδίαση** φυλάσσεται για κάθε βιβλίο: γραμματοσειρά, φόντο σελίδας, αρχιγράμματα και πλάτος εικόνων.
- **Το Word και το Markdown** είναι πάντα διαθέσιμα· τα HTML, PDF και ePUB είναι πρόσθετα.
- **Το ePUB** έχει πίνακα περιεχομένων για τις εφαρμογές ανάγνωσης.
- **Το HTML** είναι μία ιστοσελίδα που ανοίγει σε κάθε browser.

## Βίβλος της ιστορίας
- **Οι τοποθεσίες** μπορούν να βρίσκονται μέσα σε άλλες. Σύρετε μία για να τη μετακινήσετε με όλα όσα περιέχει.
- **Οι οργανώσεις και τα μυστικά** έχουν δικές τους σελίδες δίπλα στις τοποθεσίες.
- **Τα αντικείμενα** κρατούν την ιστορία των πραγμάτων που έχουν σημασία.
- **Τα προσαρμοσμένα πεδία** χωρούν όσα δεν ρωτούν οι φόρμες μας.
- **Τα φύλλα χαρακτήρων** αποθηκεύονται και τυπώνονται.
- **Οι συνδέσεις που λείπουν** δείχνουν ποιος αναφέρεται σε ένα βιβλίο χωρίς να συνδέεται με αυτό.

## Βιβλιοθήκη
- **Οι αναφορές** κρατούν λέξεις, φράσεις και αποσπάσματα που θέλετε να ξαναχρησιμοποιήσετε.
- **Οι ετικέτες** συγκεντρώνουν όσα σχετίζονται από όλο τον χώρο εργασίας σας.
- **Τα πολυμέσα** κρατούν μαζί εξώφυλλα, πορτρέτα και εικόνες αναφοράς.
- **Η δραστηριότητα** επαναφέρει έγγραφα που έχετε διαγράψει.

## ΤΝ, μόνο αν τη θέλετε
- **Η μνήμη της ιστορίας** κρατά στοιχεία για τον βοηθό και προστίθεται μόνο όταν το πείτε εσείς.
- **Η γραμμή κάτω από το ερώτημα** δείχνει τι συνοδεύει ένα αίτημα.
- **Η απενεργοποίηση όλης της ΤΝ** στα Πρόσθετα τα κλείνει όλα μαζί.

## Στατιστικά & Διαδρομή
- **Ο χάρτης** δείχνει τα ορόσημα που περάσατε και όσα έρχονται.
- **Τα επίπεδα** ξεκλειδώνουν νέα θέματα όσο γράφετε.
- **Το ημερολόγιο** δείχνει τις λέξεις σας ανά ημέρα, μήνα και έτος.

## Τα δεδομένα σας
- **Το αντίγραφο χώρου εργασίας** κρατά τα κείμενα, τα αρχεία και τη διαδρομή σας σε έναν φάκελο.
- **Η φορητή εξαγωγή** γράφει ένα αντίγραφο Markdown που διαβάζουν και άλλες εφαρμογές.
- **Ένα αντίγραφο προστασίας** δημιουργείται πριν ένα αντίγραφο ασφαλείας αντικαταστήσει τον χώρο εργασίας σας.
- **Η πολιτική απορρήτου** διαβάζεται χωρίς σύνδεση, και τα στατιστικά χρήσης μένουν κλειστά ώσπου να τα ανοίξετε.`,
  }),
  release('0.1.21', '2026-10-02', [
    ['Add blog posts and group them into series.', 'Προσθέστε αναρτήσεις blog και οργανώστε τις σε σειρές.'],
    [
      'Plan newsletters and draft every issue in one place.',
      'Σχεδιάστε newsletters και γράψτε κάθε τεύχος στο ίδιο μέρος.',
    ],
    ['Each post has its own status.', 'Κάθε ανάρτηση έχει τη δική της κατάσταση.'],
    ['See your posts as cards, a list or a table.', 'Δείτε τις αναρτήσεις σας ως κάρτες, λίστα ή πίνακα.'],
    ['Switch sections on and off in Plugins.', 'Ενεργοποιήστε και απενεργοποιήστε ενότητες στα Πρόσθετα.'],
    [
      'A section that is switched off keeps everything in it.',
      'Μια απενεργοποιημένη ενότητα κρατά όλο το περιεχόμενό της.',
    ],
    [
      'The first steps ask what you write and show only what you need.',
      'Τα πρώτα βήματα ρωτούν τι γράφετε και δείχνουν μόνο όσα χρειάζεστε.',
    ],
    [
      'Newsletters can be filtered by status and sorted by date.',
      'Τα newsletters φιλτράρονται κατά κατάσταση και ταξινομούνται κατά ημερομηνία.',
    ],
  ]),
  release('0.1.20', '2026-09-29', [
    ['Choose the interface in English or Greek.', 'Επιλέξτε το περιβάλλον στα αγγλικά ή στα ελληνικά.'],
    ['Dates and numbers follow your language.', 'Οι ημερομηνίες και οι αριθμοί ακολουθούν τη γλώσσα σας.'],
    [
      'Change the language in Settings → General at any time.',
      'Αλλάξτε γλώσσα στις Ρυθμίσεις → Γενικά όποτε θέλετε.',
    ],
    [
      'The language of the menus never changes your writing.',
      'Η γλώσσα των μενού δεν αλλάζει ποτέ τα κείμενά σας.',
    ],
  ]),
  release('0.1.19', '2026-09-26', [
    [
      'Stats show your words, streaks and writing sessions.',
      'Τα στατιστικά δείχνουν τις λέξεις, τα σερί και τις συνεδρίες συγγραφής σας.',
    ],
    [
      "The new Author's Journey turns your words into experience points.",
      'Η νέα διαδρομή του συγγραφέα μετατρέπει τις λέξεις σας σε πόντους εμπειρίας.',
    ],
    [
      'Milestones mark your first chapter, your first book and much more.',
      'Τα ορόσημα σημειώνουν το πρώτο κεφάλαιο, το πρώτο βιβλίο και πολλά ακόμη.',
    ],
    ['Draw a fortune every day.', 'Ανοίξτε μια τύχη κάθε μέρα.'],
    [
      'Personal bests keep your longest session and your best day.',
      'Τα προσωπικά ρεκόρ κρατούν τη μεγαλύτερη συνεδρία και την καλύτερη μέρα σας.',
    ],
    [
      'Give a book a word goal and see how far you are.',
      'Δώστε σε ένα βιβλίο στόχο λέξεων και δείτε πού βρίσκεστε.',
    ],
    ['Missions suggest what to do next.', 'Οι αποστολές προτείνουν το επόμενο βήμα.'],
    ['Home shows where you stopped writing.', 'Η αρχική δείχνει πού σταματήσατε να γράφετε.'],
    ['Each workspace has a journey of its own.', 'Κάθε χώρος εργασίας έχει τη δική του διαδρομή.'],
    [
      'Stats & Journey can be switched off in Plugins.',
      'Τα στατιστικά και η διαδρομή απενεργοποιούνται στα Πρόσθετα.',
    ],
    [
      'Your numbers stay on your computer, like your writing.',
      'Οι αριθμοί σας μένουν στον υπολογιστή σας, όπως και τα κείμενά σας.',
    ],
  ]),
  release('0.1.18', '2026-09-20', [
    [
      'Ask an AI model on your own computer for help with a chapter.',
      'Ζητήστε βοήθεια για ένα κεφάλαιο από μοντέλο ΤΝ στον δικό σας υπολογιστή.',
    ],
    [
      'Or connect a cloud service with a key of your own.',
      'Ή συνδέστε μια υπηρεσία cloud με δικό σας κλειδί.',
    ],
    ['Rewrite a passage that you have selected.', 'Ξαναγράψτε ένα απόσπασμα που έχετε επιλέξει.'],
    ['Get a suggestion for the title of a chapter.', 'Λάβετε μια πρόταση για τον τίτλο ενός κεφαλαίου.'],
    [
      'Nothing enters your text until you accept it.',
      'Τίποτα δεν μπαίνει στο κείμενό σας πριν το αποδεχτείτε.',
    ],
    ['Test the connection before you save it.', 'Δοκιμάστε τη σύνδεση πριν την αποθηκεύσετε.'],
    ['Your key is never part of a backup.', 'Το κλειδί σας δεν περιλαμβάνεται ποτέ σε αντίγραφο ασφαλείας.'],
  ]),
  release('0.1.17', '2026-09-13', [
    [
      'Closing the window right after a key press keeps the last word.',
      'Αν κλείσετε το παράθυρο αμέσως μετά την πληκτρολόγηση, η τελευταία λέξη διατηρείται.',
    ],
  ]),
  release('0.1.16', '2026-09-12', [
    [
      'Grammar & Clarity spots repeated words and long sentences.',
      'Το «Γραμματική & σαφήνεια» εντοπίζει επαναλήψεις και μεγάλες προτάσεις.',
    ],
    [
      'Style Analyzer describes the rhythm and vocabulary of your writing.',
      'Η ανάλυση ύφους περιγράφει τον ρυθμό και το λεξιλόγιο της γραφής σας.',
    ],
    [
      'A pacing check shows where a chapter hurries or drags.',
      'Ο έλεγχος ρυθμού δείχνει πού ένα κεφάλαιο βιάζεται ή αργεί.',
    ],
    ['All three work without a connection.', 'Και τα τρία λειτουργούν χωρίς σύνδεση.'],
    ['Find them under Review in the right panel.', 'Θα τα βρείτε στον Έλεγχο, στη δεξιά στήλη.'],
    [
      'The right panel can be made wider or narrower.',
      'Η δεξιά στήλη μπορεί να γίνει φαρδύτερη ή στενότερη.',
    ],
    ['Each tool can be switched off in Plugins.', 'Κάθε εργαλείο απενεργοποιείται στα Πρόσθετα.'],
  ]),
  release('0.1.15', '2026-09-03', [
    [
      'Keep several workspaces, each with its own books.',
      'Κρατήστε πολλούς χώρους εργασίας, καθέναν με τα δικά του βιβλία.',
    ],
    [
      'Rename a workspace without moving its folder.',
      'Μετονομάστε έναν χώρο εργασίας χωρίς να μετακινηθεί ο φάκελός του.',
    ],
    [
      'Open a workspace folder from any place on your computer.',
      'Ανοίξτε φάκελο χώρου εργασίας από οπουδήποτε στον υπολογιστή σας.',
    ],
    ['Switch workspaces from the sidebar.', 'Αλλάξτε χώρο εργασίας από την πλαϊνή στήλη.'],
  ]),
  release('0.1.14', '2026-08-08', [
    [
      'Images keep their size after a restart.',
      'Οι εικόνες διατηρούν το μέγεθός τους μετά από επανεκκίνηση.',
    ],
    ['Lists can hold other lists.', 'Οι λίστες μπορούν να περιέχουν άλλες λίστες.'],
    ['Very long chapters open faster.', 'Τα πολύ μεγάλα κεφάλαια ανοίγουν πιο γρήγορα.'],
  ]),
  release('0.1.13', '2026-08-08', [
    ['Put images into your chapters.', 'Βάλτε εικόνες στα κεφάλαιά σας.'],
    ['Align an image left, right or in the middle.', 'Στοιχίστε μια εικόνα αριστερά, δεξιά ή στο κέντρο.'],
    [
      'Give an image a description for readers who cannot see it.',
      'Δώστε σε μια εικόνα περιγραφή για όσους δεν τη βλέπουν.',
    ],
    ['Page breaks begin a new page in print.', 'Οι αλλαγές σελίδας ξεκινούν νέα σελίδα στην εκτύπωση.'],
    ['Links open in your browser.', 'Οι σύνδεσμοι ανοίγουν στον browser σας.'],
  ]),
  release('0.1.12', '2026-08-07', [
    ['Color your text or highlight it.', 'Χρωματίστε το κείμενό σας ή επισημάνετέ το.'],
    ['Six levels of headings.', 'Έξι επίπεδα επικεφαλίδων.'],
    ['Align paragraphs left, right or in the middle.', 'Στοιχίστε παραγράφους αριστερά, δεξιά ή στο κέντρο.'],
    [
      'Choose how paragraphs are set, for each chapter.',
      'Επιλέξτε τη μορφή των παραγράφων για κάθε κεφάλαιο.',
    ],
    [
      'A wider writing column in Settings → Editor.',
      'Φαρδύτερη στήλη συγγραφής στις Ρυθμίσεις → Επεξεργαστής.',
    ],
  ]),
  release('0.1.11', '2026-08-04', [
    [
      'Connect characters with each other and say how they are related.',
      'Συνδέστε χαρακτήρες μεταξύ τους και πείτε πώς σχετίζονται.',
    ],
    ['Give characters and locations a picture.', 'Δώστε εικόνα σε χαρακτήρες και τοποθεσίες.'],
    [
      'Story entries can belong to one book or to all of them.',
      'Οι καταχωρίσεις της ιστορίας ανήκουν σε ένα βιβλίο ή σε όλα.',
    ],
    [
      'Open a linked character beside your text.',
      'Ανοίξτε έναν συνδεδεμένο χαρακτήρα δίπλα στο κείμενό σας.',
    ],
    [
      'Name the authors, editors and publishers of a book.',
      'Ονομάστε συγγραφείς, επιμελητές και εκδότες ενός βιβλίου.',
    ],
  ]),
  release('0.1.10', '2026-08-03', [
    ['Put the events of your story in order.', 'Βάλτε σε σειρά τα γεγονότα της ιστορίας σας.'],
    ['Drag an event to another place in the timeline.', 'Σύρετε ένα γεγονός σε άλλη θέση του χρονολογίου.'],
    ['Say who takes part in an event.', 'Πείτε ποιος συμμετέχει σε ένα γεγονός.'],
    [
      'Note what causes an event and what comes of it.',
      'Σημειώστε τι προκαλεί ένα γεγονός και τι προκύπτει από αυτό.',
    ],
    ['Search events by their text.', 'Αναζητήστε γεγονότα με βάση το κείμενό τους.'],
    ['Save the whole story bible as one file.', 'Αποθηκεύστε όλη τη βίβλο της ιστορίας σε ένα αρχείο.'],
  ]),
  release('0.1.9', '2026-07-13', [
    ['Choose a cover for each book.', 'Επιλέξτε εξώφυλλο για κάθε βιβλίο.'],
    [
      'A book without a cover gets one in its own color.',
      'Ένα βιβλίο χωρίς εξώφυλλο αποκτά ένα στο δικό του χρώμα.',
    ],
    ['See your books on a shelf, in a grid or in a list.', 'Δείτε τα βιβλία σας σε ράφι, πλέγμα ή λίστα.'],
  ]),
  release('0.1.8', '2026-07-13', [
    [
      'Choose a type for each book, or add types of your own.',
      'Επιλέξτε είδος για κάθε βιβλίο ή προσθέστε δικά σας είδη.',
    ],
    [
      'Mark a book as idea, draft, writing or published.',
      'Σημειώστε ένα βιβλίο ως ιδέα, προσχέδιο, σε συγγραφή ή δημοσιευμένο.',
    ],
    ['Add a dedication, a foreword or an epilogue.', 'Προσθέστε αφιέρωση, πρόλογο ή επίλογο.'],
    [
      'Front matter and back matter stand in reading order.',
      'Οι προκαταρκτικές και οι τελικές σελίδες είναι στη σειρά ανάγνωσης.',
    ],
    ['Give a book a subtitle and a description.', 'Δώστε σε ένα βιβλίο υπότιτλο και περιγραφή.'],
    [
      'Research and notes can belong to a book.',
      'Η έρευνα και οι σημειώσεις μπορούν να ανήκουν σε ένα βιβλίο.',
    ],
  ]),
  release('0.1.7', '2026-07-12', [
    [
      'Import Markdown, text, Word and PDF files into the library.',
      'Εισαγάγετε αρχεία Markdown, κειμένου, Word και PDF στη βιβλιοθήκη.',
    ],
    [
      'The library lists every document of your workspace.',
      'Η βιβλιοθήκη δείχνει κάθε έγγραφο του χώρου εργασίας σας.',
    ],
    ['Collect sources and background in Research.', 'Συγκεντρώστε πηγές και υλικό στην Έρευνα.'],
    [
      'Keep the address of a source with its text.',
      'Κρατήστε τη διεύθυνση μιας πηγής μαζί με το κείμενό της.',
    ],
    ['Give notes a color.', 'Δώστε χρώμα στις σημειώσεις.'],
    ['Open your notes beside a chapter.', 'Ανοίξτε τις σημειώσεις σας δίπλα σε ένα κεφάλαιο.'],
    ['Find in the page with Ctrl+F.', 'Αναζητήστε μέσα στη σελίδα με Ctrl+F.'],
    [
      'Going back returns to the page you came from.',
      'Η επιστροφή σάς πηγαίνει στη σελίδα από την οποία ήρθατε.',
    ],
  ]),
  release('0.1.6', '2026-07-09', [
    ['More themes for day and night.', 'Περισσότερα θέματα για μέρα και νύχτα.'],
    ['Choose the font of the workspace.', 'Επιλέξτε τη γραμματοσειρά του χώρου εργασίας.'],
    ['Text stays readable in every theme.', 'Το κείμενο παραμένει ευανάγνωστο σε κάθε θέμα.'],
    ['Hide the sidebars when you want more room.', 'Κρύψτε τις πλαϊνές στήλες όταν θέλετε περισσότερο χώρο.'],
    ['Sidebars remember their width.', 'Οι πλαϊνές στήλες θυμούνται το πλάτος τους.'],
    ['Sections in the sidebar can be folded.', 'Οι ενότητες στην πλαϊνή στήλη διπλώνουν.'],
    ['Every button has a name for screen readers.', 'Κάθε κουμπί έχει όνομα για τους αναγνώστες οθόνης.'],
    [
      'Animations rest when your system asks for less motion.',
      'Οι κινήσεις σταματούν όταν το σύστημά σας ζητά λιγότερη κίνηση.',
    ],
    ['The window opens where you left it.', 'Το παράθυρο ανοίγει εκεί που το αφήσατε.'],
  ]),
  release('0.1.5', '2026-07-08', [
    [
      'Back up your workspace and restore it.',
      'Δημιουργήστε αντίγραφα του χώρου εργασίας σας και επαναφέρετέ τα.',
    ],
    [
      'A backup is checked before it replaces anything.',
      'Ένα αντίγραφο ελέγχεται πριν αντικαταστήσει οτιδήποτε.',
    ],
    [
      'A workspace that cannot be opened leads to Recovery.',
      'Ένας χώρος εργασίας που δεν ανοίγει οδηγεί στην Ανάκτηση.',
    ],
    [
      'Activity shows what you created, edited and deleted.',
      'Η δραστηριότητα δείχνει τι δημιουργήσατε, αλλάξατε και διαγράψατε.',
    ],
    ['Deleted documents can be restored.', 'Τα διαγραμμένα έγγραφα μπορούν να επανέλθουν.'],
    ['About tells you when a newer version is out.', 'Το «Σχετικά» σάς λέει πότε υπάρχει νεότερη έκδοση.'],
    ['An update never touches your workspace.', 'Μια ενημέρωση δεν αγγίζει ποτέ τον χώρο εργασίας σας.'],
    ['A failed save is said at once.', 'Μια αποτυχημένη αποθήκευση δηλώνεται αμέσως.'],
  ]),
  release('0.1.4', '2026-07-07', [
    ['Export a book as Word or Markdown.', 'Εξαγάγετε ένα βιβλίο ως Word ή Markdown.'],
    ['Choose where the exported file goes.', 'Επιλέξτε πού θα αποθηκευτεί το αρχείο.'],
    ['Chapters are exported in reading order.', 'Τα κεφάλαια εξάγονται στη σειρά ανάγνωσης.'],
    [
      'Headings, lists and quotes keep their form.',
      'Οι επικεφαλίδες, οι λίστες και τα παραθέματα κρατούν τη μορφή τους.',
    ],
    ['An export never changes your book.', 'Μια εξαγωγή δεν αλλάζει ποτέ το βιβλίο σας.'],
  ]),
  release('0.1.3', '2026-07-07', [
    ['Search your whole workspace with Ctrl+K.', 'Αναζητήστε σε όλο τον χώρο εργασίας με Ctrl+K.'],
    ['Results lead straight to the page.', 'Τα αποτελέσματα οδηγούν κατευθείαν στη σελίδα.'],
    ['Esc closes the search.', 'Το Esc κλείνει την αναζήτηση.'],
  ]),
  release('0.1.2', '2026-07-07', [
    ['Drag chapters into another order.', 'Σύρετε τα κεφάλαια σε άλλη σειρά.'],
    ['See the words of every chapter in the sidebar.', 'Δείτε τις λέξεις κάθε κεφαλαίου στην πλαϊνή στήλη.'],
    [
      'Give a chapter a stage, from first draft to done.',
      'Δώστε σε ένα κεφάλαιο στάδιο, από το πρώτο προσχέδιο ως το τέλος.',
    ],
  ]),
  release('0.1.1', '2026-07-07', [
    ['A light theme joins the dark one.', 'Ένα φωτεινό θέμα δίπλα στο σκούρο.'],
    ['Bullet lists, numbered lists and quotes.', 'Λίστες με κουκκίδες, αριθμημένες λίστες και παραθέματα.'],
    ['Undo and redo in the toolbar.', 'Αναίρεση και επανάληψη στη γραμμή εργαλείων.'],
    ['The editor checks your spelling.', 'Ο επεξεργαστής ελέγχει την ορθογραφία σας.'],
    ['Rename a chapter where its title stands.', 'Μετονομάστε ένα κεφάλαιο εκεί που βρίσκεται ο τίτλος του.'],
  ]),
  release('0.1.0', '2026-07-07', [
    ['Write books in parts and chapters.', 'Γράψτε βιβλία σε μέρη και κεφάλαια.'],
    ['Everything is saved as you type.', 'Όλα αποθηκεύονται όσο πληκτρολογείτε.'],
    [
      'Keep characters, locations and notes beside your book.',
      'Κρατήστε χαρακτήρες, τοποθεσίες και σημειώσεις δίπλα στο βιβλίο σας.',
    ],
    [
      'Your writing stays in a folder on your own computer.',
      'Τα κείμενά σας μένουν σε έναν φάκελο στον δικό σας υπολογιστή.',
    ],
    ['No account and no connection needed.', 'Δεν χρειάζεται λογαριασμός ούτε σύνδεση.'],
  ]),
];
