/*
 * Holds the full text of the privacy policy in English and Greek, as data without markup. Both
 * languages have the same structure, and the exported object files them under their locale codes,
 * next to the version and dates. The components pick a document with the current locale and draw
 * its title, intro and sections in the order given here. Because the text is part of the program,
 * it can be read offline, and a change to it reaches users only with a new build.
 */
import { APP_CONTACT_URL, APP_MAKER } from '../../../shared/identity';

/** A section of the policy. Its id is the same in every language. */
interface PolicySection {
  /**
   * Serves as the React key of the section, so it has to be unique within a document. The test
   * also compares it between the languages, position by position: renaming or moving a section in
   * one language alone makes the test fail. It isn't displayed, so it needs no translation.
   */
  id: string;
  /**
   * Shown as the heading of the section. In the Greek document the test wants at least one Greek
   * letter in it, which catches a heading that was copied from the English text and left
   * untranslated.
   */
  title: string;
  /**
   * Each string becomes one paragraph element, and its text is also its React key, so a section
   * must not contain the same paragraph twice. Strings are rendered as plain text: HTML tags in
   * them would be visible as characters, and an address in them doesn't become a link. Both
   * languages need the same number of paragraphs in a section, so splitting one here means
   * splitting its translation too.
   */
  paragraphs: string[];
}

/**
 * The whole policy in one language. Both documents are declared with this type, so the compiler
 * reports a missing title, intro or section list. It can't tell whether the sections of the two
 * languages match; that is left to the test, which compares ids and paragraph counts.
 */
interface PolicyDocument {
  /**
   * Shown on the fold that hides the policy, beside the note about offline reading.
   * PrivacyPolicyText doesn't draw it, so a place that uses that component alone has to supply its
   * own heading.
   */
  title: string;
  /**
   * The first paragraph, drawn above the sections. The test looks at neither this text nor the
   * document title, so a forgotten translation or an outdated version number here goes unnoticed
   * by it.
   */
  intro: string;
  /**
   * The order of the array is the order on the page, and it has to be the same in both languages.
   * For the test, a document becomes a list such as "operator 2", "local 2", "offline 2", and the
   * two lists must be equal.
   */
  sections: PolicySection[];
}

/**
 * The text makes statements about the program, so some code changes need a change here and in the
 * Greek document. The support section names the four values that buildSupportDiagnostics writes; a
 * fifth line there would make it untrue. The updates section says that an installer is downloaded
 * only by choice, which fits createAppUpdater: its start() looks for a version but requests no
 * download. Maker and contact address come from the shared identity, so they are the same in both
 * languages.
 */
const en: PolicyDocument = {
  title: 'Privacy policy of The Lorewick',
  intro:
    'Effective and last updated on 14 October 2026, for version 0.1.22 and later. This policy covers the desktop application. It does not cover the website, or providers and services of others that you connect to or open.',
  sections: [
    {
      id: 'operator',
      title: 'Who is responsible',
      paragraphs: [
        `${APP_MAKER} makes The Lorewick and is responsible for the little personal data that the application handles outside your computer.`,
        `For every question about privacy, and to use your rights, write through the contact page: ${APP_CONTACT_URL}`,
      ],
    },
    {
      id: 'local',
      title: 'Your writing stays on your computer',
      paragraphs: [
        'Books, notes, characters, places, comments, pictures and your writing progress are kept in your workspace: a folder on your computer with one database and the files that belong to it. No account is needed, and nothing in a workspace is uploaded.',
        'Settings that hold for the whole application, such as theme, language and the list of your workspaces, are kept in its application data folder. View settings, custom fields and the state of your journey are kept in the local storage of its window.',
      ],
    },
    {
      id: 'offline',
      title: 'What works without a connection',
      paragraphs: [
        'Writing, planning, searching, previewing, exporting, backups and this policy work without a connection.',
        'The network is used to look for updates, when you open a link, when you use an AI provider, and for analytics if you agreed to them. The window of the application may load a spelling dictionary once for each language.',
      ],
    },
    {
      id: 'analytics',
      title: 'Anonymous usage analytics',
      paragraphs: [
        'Analytics are off until you turn them on, when the application asks or later in Settings → Privacy. They begin at the next start after you agreed. You can turn them off at any time; from that moment nothing is sent.',
        'Only a fixed list of events can be sent: that the application was started, that the first steps were completed, that a main feature was opened, that an export worked or failed, with its format, that local or cloud AI was used, and which version runs after an update.',
      ],
    },
    {
      id: 'metadata',
      title: 'What comes with each event',
      paragraphs: [
        'An event may carry the time, your language, details of your operating system, the version of the application and an identifier that lasts for one session. As with every connection, the service that receives it sees your internet address.',
        'No event carries your writing, titles or names from your books, searches, AI prompts or answers, file paths, keys, or an identifier of you or your device.',
      ],
    },
    {
      id: 'updates',
      title: 'Updates',
      paragraphs: [
        'The application asks an address of its maker for the newest version. The request carries nothing about you or your work; the server sees your internet address and the time, as with every visit to a web page. An installer is downloaded only when you choose to.',
        'An update replaces the application and leaves your workspaces where they are. An update that the application installs by itself is preceded by a backup of every workspace, which stays on your computer.',
      ],
    },
    {
      id: 'ai',
      title: 'AI providers',
      paragraphs: [
        'AI features are used only when you turn them on and ask for something. Your request, and the passages and story notes that it needs, then go to the provider that you chose. With a local provider, such as Ollama on your own computer, they do not leave it.',
        'With a remote provider, the text is sent to its servers, and its own terms and privacy policy decide what happens to it there. The maker of The Lorewick does not receive it.',
      ],
    },
    {
      id: 'keys',
      title: 'Settings and keys',
      paragraphs: [
        'The key of an AI provider is stored encrypted, with the help of the secure storage of your operating system. Where there is none, the key is kept only until you close the application.',
        'Backups and portable copies that you export do not contain the key. Other settings are stored as plain files that anybody with access to your user account can read.',
      ],
    },
    {
      id: 'support',
      title: 'Errors and support',
      paragraphs: [
        'Error messages stay on your computer. No crash report is sent.',
        'If you ask for help, you decide what to include. "Copy diagnostics" copies the version, the platform, the language and the theme, and nothing else. What you send is used to answer you.',
      ],
    },
    {
      id: 'retention',
      title: 'How long data is kept',
      paragraphs: [
        'Your workspaces, backups and exports stay until you delete them. Deleting a workspace in the application also deletes the backups in its folder; copies that you made elsewhere remain.',
        'Removing the application does not remove your workspaces. To delete everything, delete them and the application data folder. Messages to support are kept for as long as the matter needs.',
      ],
    },
    {
      id: 'rights',
      title: 'Purposes, your rights and changes',
      paragraphs: [
        'Data is handled to keep the application up to date, to answer you and, with your consent, to improve the application. You may ask to see, correct or delete personal data about you, object to its use, withdraw your consent and complain to a data protection authority. Anonymous events cannot be traced back to you, so they cannot be found for you either.',
        'When this policy changes, the new text comes with a new version of the application, with the date of the change at its top.',
      ],
    },
  ],
};

/**
 * The Greek counterpart of the document above, with the same eleven sections in the same order and
 * two paragraphs in each. To change the policy, edit the section with the same id in both. The
 * test asks for one Greek letter per title and paragraph, so names such as The Lorewick or Ollama
 * may stay in Latin script, but a paragraph that is only half translated also passes. Whether the
 * two texts mean the same has to be checked by reading.
 */
const el: PolicyDocument = {
  title: 'Πολιτική απορρήτου του The Lorewick',
  intro:
    'Σε ισχύ και τελευταία ενημέρωση στις 14 Οκτωβρίου 2026, για την έκδοση 0.1.22 και τις επόμενες. Η πολιτική αυτή αφορά την εφαρμογή για υπολογιστές. Δεν αφορά τον ιστότοπο, ούτε παρόχους και υπηρεσίες τρίτων με τις οποίες συνδέεστε ή τις οποίες ανοίγετε.',
  sections: [
    {
      id: 'operator',
      title: 'Ποιος είναι υπεύθυνος',
      paragraphs: [
        `Δημιουργός του The Lorewick και υπεύθυνος για τα λίγα προσωπικά δεδομένα που χειρίζεται η εφαρμογή έξω από τον υπολογιστή σας: ${APP_MAKER}.`,
        `Για κάθε ερώτηση σχετικά με το απόρρητο, και για να ασκήσετε τα δικαιώματά σας, γράψτε μέσω της σελίδας επικοινωνίας: ${APP_CONTACT_URL}`,
      ],
    },
    {
      id: 'local',
      title: 'Τα κείμενά σας μένουν στον υπολογιστή σας',
      paragraphs: [
        'Βιβλία, σημειώσεις, χαρακτήρες, τοποθεσίες, σχόλια, εικόνες και η συγγραφική σας πρόοδος φυλάσσονται στον χώρο εργασίας σας: έναν φάκελο στον υπολογιστή σας με μία βάση δεδομένων και τα αρχεία που της ανήκουν. Δεν χρειάζεται λογαριασμός, και τίποτα από έναν χώρο εργασίας δεν μεταφορτώνεται.',
        'Ρυθμίσεις που ισχύουν για όλη την εφαρμογή, όπως το θέμα, η γλώσσα και ο κατάλογος των χώρων εργασίας σας, φυλάσσονται στον φάκελο δεδομένων της. Ρυθμίσεις προβολής, προσαρμοσμένα πεδία και η κατάσταση της διαδρομής σας φυλάσσονται στον τοπικό χώρο αποθήκευσης του παραθύρου της.',
      ],
    },
    {
      id: 'offline',
      title: 'Τι λειτουργεί χωρίς σύνδεση',
      paragraphs: [
        'Η συγγραφή, ο σχεδιασμός της ιστορίας, η αναζήτηση, η προεπισκόπηση, η εξαγωγή, τα αντίγραφα ασφαλείας και αυτή η πολιτική λειτουργούν χωρίς σύνδεση.',
        'Το δίκτυο χρησιμοποιείται για την αναζήτηση ενημερώσεων, όταν ανοίγετε έναν σύνδεσμο, όταν χρησιμοποιείτε έναν πάροχο ΤΝ και για στατιστικά χρήσης, εφόσον συμφωνήσατε. Το παράθυρο της εφαρμογής μπορεί να φορτώσει μία φορά ένα ορθογραφικό λεξικό για κάθε γλώσσα.',
      ],
    },
    {
      id: 'analytics',
      title: 'Ανώνυμα στατιστικά χρήσης',
      paragraphs: [
        'Τα στατιστικά είναι ανενεργά μέχρι να τα ενεργοποιήσετε, όταν ρωτήσει η εφαρμογή ή αργότερα στις Ρυθμίσεις → Απόρρητο. Αρχίζουν στην επόμενη εκκίνηση μετά τη συγκατάθεσή σας. Μπορείτε να τα απενεργοποιήσετε οποτεδήποτε· από εκείνη τη στιγμή δεν αποστέλλεται τίποτα.',
        'Μπορεί να σταλεί μόνο ένας καθορισμένος κατάλογος συμβάντων: ότι η εφαρμογή ξεκίνησε, ότι ολοκληρώθηκαν τα πρώτα βήματα, ότι άνοιξε μια κύρια λειτουργία, ότι μια εξαγωγή πέτυχε ή απέτυχε, με τη μορφή της, ότι χρησιμοποιήθηκε τοπική ΤΝ ή ΤΝ στο cloud, και ποια έκδοση εκτελείται μετά από μια ενημέρωση.',
      ],
    },
    {
      id: 'metadata',
      title: 'Τι συνοδεύει κάθε συμβάν',
      paragraphs: [
        'Ένα συμβάν μπορεί να περιέχει την ώρα, τη γλώσσα σας, στοιχεία του λειτουργικού σας συστήματος, την έκδοση της εφαρμογής και ένα αναγνωριστικό που διαρκεί μία συνεδρία. Όπως σε κάθε σύνδεση, η υπηρεσία που το λαμβάνει βλέπει τη διεύθυνσή σας στο διαδίκτυο.',
        'Κανένα συμβάν δεν περιέχει τα κείμενά σας, τίτλους ή ονόματα από τα βιβλία σας, αναζητήσεις, ερωτήματα ή απαντήσεις της ΤΝ, διαδρομές αρχείων, κλειδιά, ή αναγνωριστικό δικό σας ή της συσκευής σας.',
      ],
    },
    {
      id: 'updates',
      title: 'Ενημερώσεις',
      paragraphs: [
        'Η εφαρμογή ρωτά μια διεύθυνση του δημιουργού της για τη νεότερη έκδοση. Το αίτημα δεν περιέχει τίποτα για εσάς ή για το έργο σας· ο διακομιστής βλέπει τη διεύθυνσή σας στο διαδίκτυο και την ώρα, όπως σε κάθε επίσκεψη σε ιστοσελίδα. Ένα πρόγραμμα εγκατάστασης λαμβάνεται μόνο όταν το επιλέξετε.',
        'Μια ενημέρωση αντικαθιστά την εφαρμογή και αφήνει τους χώρους εργασίας σας στη θέση τους. Πριν από ενημέρωση που η εφαρμογή εγκαθιστά μόνη της, δημιουργείται αντίγραφο ασφαλείας κάθε χώρου εργασίας, το οποίο μένει στον υπολογιστή σας.',
      ],
    },
    {
      id: 'ai',
      title: 'Πάροχοι ΤΝ',
      paragraphs: [
        'Οι λειτουργίες ΤΝ χρησιμοποιούνται μόνο όταν τις ενεργοποιήσετε και ζητήσετε κάτι. Τότε το αίτημά σας, μαζί με τα αποσπάσματα και τις σημειώσεις της ιστορίας που χρειάζεται, πηγαίνει στον πάροχο που επιλέξατε. Με τοπικό πάροχο, όπως το Ollama στον δικό σας υπολογιστή, δεν φεύγουν από αυτόν.',
        'Με απομακρυσμένο πάροχο, το κείμενο στέλνεται στους διακομιστές του, και οι δικοί του όροι και η δική του πολιτική απορρήτου ορίζουν τι συμβαίνει εκεί με αυτό. Ο δημιουργός του The Lorewick δεν το λαμβάνει.',
      ],
    },
    {
      id: 'keys',
      title: 'Ρυθμίσεις και κλειδιά',
      paragraphs: [
        'Το κλειδί ενός παρόχου ΤΝ αποθηκεύεται κρυπτογραφημένο, με τη βοήθεια της ασφαλούς αποθήκευσης του λειτουργικού σας συστήματος. Όπου δεν υπάρχει, το κλειδί διατηρείται μόνο μέχρι να κλείσετε την εφαρμογή.',
        'Τα αντίγραφα ασφαλείας και τα φορητά αντίγραφα που εξάγετε δεν περιέχουν το κλειδί. Οι άλλες ρυθμίσεις αποθηκεύονται ως απλά αρχεία, που μπορεί να διαβάσει όποιος έχει πρόσβαση στον λογαριασμό χρήστη σας.',
      ],
    },
    {
      id: 'support',
      title: 'Σφάλματα και υποστήριξη',
      paragraphs: [
        'Τα μηνύματα σφάλματος μένουν στον υπολογιστή σας. Δεν αποστέλλεται καμία αναφορά σφάλματος.',
        'Αν ζητήσετε βοήθεια, αποφασίζετε εσείς τι θα συμπεριλάβετε. Η «Αντιγραφή διαγνωστικών» αντιγράφει την έκδοση, την πλατφόρμα, τη γλώσσα και το θέμα, και τίποτα άλλο. Ό,τι στέλνετε χρησιμοποιείται για να σας απαντήσουμε.',
      ],
    },
    {
      id: 'retention',
      title: 'Πόσο διατηρούνται τα δεδομένα',
      paragraphs: [
        'Οι χώροι εργασίας, τα αντίγραφα ασφαλείας και οι εξαγωγές σας μένουν μέχρι να τα διαγράψετε. Η διαγραφή ενός χώρου εργασίας στην εφαρμογή διαγράφει και τα αντίγραφα ασφαλείας στον φάκελό του· αντίγραφα που φτιάξατε αλλού παραμένουν.',
        'Η αφαίρεση της εφαρμογής δεν αφαιρεί τους χώρους εργασίας σας. Για να διαγράψετε τα πάντα, διαγράψτε αυτούς και τον φάκελο δεδομένων της εφαρμογής. Τα μηνύματα προς την υποστήριξη διατηρούνται όσο το απαιτεί το θέμα τους.',
      ],
    },
    {
      id: 'rights',
      title: 'Σκοποί, δικαιώματά σας και αλλαγές',
      paragraphs: [
        'Τα δεδομένα χρησιμοποιούνται για να μένει ενημερωμένη η εφαρμογή, για να σας απαντούμε και, με τη συγκατάθεσή σας, για να βελτιώνεται η εφαρμογή. Μπορείτε να ζητήσετε πρόσβαση, διόρθωση ή διαγραφή των προσωπικών σας δεδομένων, να αντιταχθείτε στη χρήση τους, να ανακαλέσετε τη συγκατάθεσή σας και να υποβάλετε καταγγελία σε αρχή προστασίας δεδομένων. Τα ανώνυμα συμβάντα δεν οδηγούν σε εσάς, άρα δεν μπορούν ούτε να βρεθούν για εσάς.',
        'Όταν η πολιτική αυτή αλλάζει, το νέο κείμενο έρχεται με μια νέα έκδοση της εφαρμογής, με την ημερομηνία της αλλαγής στην αρχή του.',
      ],
    },
  ],
};

/**
 * Feeds prepared, effective and updated alike, so the three move together when this value changes.
 * A policy that takes effect later than it was written would need separate values. The string puts
 * year, month and day in that order and isn't translated; the intros spell the day out in their
 * own language and don't read this constant, so a new date means three edits: here, in the English
 * intro and in the Greek one.
 */
const DATE = '2026-10-14';

/** The application's privacy policy. Its date and version are also written out in each `intro`. */
export const applicationPrivacy = {
  prepared: DATE,
  version: '0.1.22',
  effective: DATE,
  updated: DATE,
  en,
  el,
};
