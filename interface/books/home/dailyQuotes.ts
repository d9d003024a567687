/**
 * Picks one quote for a day from a fixed list, in Greek or English. The day of the year, taken
 * modulo the length of the list, is the index, so the same date gives the same quote however often
 * the page is drawn. Both lists must keep the same order and length, or the two languages would
 * show different authors on the same day.
 */
interface DailyQuote {
  text: string;
  attribution: string;
}

/** What published authors wrote about writing. Each Greek entry translates the English one with the same index. */
const QUOTES_EN: readonly DailyQuote[] = [
  {
    text: 'I am not at all in a humour for writing; I must write on till I am.',
    attribution: 'Jane Austen',
  },
  {
    text: 'What is written without effort is in general read without pleasure.',
    attribution: 'Samuel Johnson',
  },
  {
    text: 'So long as you write what you wish to write, that is all that matters.',
    attribution: 'Virginia Woolf',
  },
  {
    text: 'I have made this letter longer than usual because I have not had time to make it shorter.',
    attribution: 'Blaise Pascal',
  },
  {
    text: 'The difference between the almost right word and the right word is really a large matter.',
    attribution: 'Mark Twain',
  },
  {
    text: 'How vain it is to sit down to write when you have not stood up to live.',
    attribution: 'Henry David Thoreau',
  },
  {
    text: 'Proper words in proper places make the true definition of a style.',
    attribution: 'Jonathan Swift',
  },
  {
    text: 'True ease in writing comes from art, not chance, as those move easiest who have learned to dance.',
    attribution: 'Alexander Pope',
  },
];

/**
 * A quote added to or moved in the English list needs the same change here, at the same index.
 */
const QUOTES_EL: readonly DailyQuote[] = [
  {
    text: 'Δεν έχω καμία διάθεση να γράψω· πρέπει να συνεχίσω να γράφω ώσπου να μου έρθει.',
    attribution: 'Jane Austen',
  },
  {
    text: 'Ό,τι γράφεται χωρίς κόπο διαβάζεται συνήθως χωρίς ευχαρίστηση.',
    attribution: 'Samuel Johnson',
  },
  {
    text: 'Όσο γράφεις αυτό που θέλεις να γράψεις, μόνο αυτό έχει σημασία.',
    attribution: 'Virginia Woolf',
  },
  {
    text: 'Έκανα αυτό το γράμμα μακρύτερο απ’ ό,τι συνήθως, γιατί δεν πρόλαβα να το κάνω συντομότερο.',
    attribution: 'Blaise Pascal',
  },
  {
    text: 'Η διαφορά ανάμεσα στη σχεδόν σωστή και τη σωστή λέξη είναι πραγματικά μεγάλη υπόθεση.',
    attribution: 'Mark Twain',
  },
  {
    text: 'Πόσο μάταιο είναι να κάθεσαι να γράψεις όταν δεν έχεις σηκωθεί να ζήσεις.',
    attribution: 'Henry David Thoreau',
  },
  {
    text: 'Οι κατάλληλες λέξεις στην κατάλληλη θέση είναι ο αληθινός ορισμός του ύφους.',
    attribution: 'Jonathan Swift',
  },
  {
    text: 'Η αληθινή ευκολία στο γράψιμο έρχεται από την τέχνη, όχι από την τύχη, όπως κινούνται πιο ανάλαφρα όσοι έμαθαν να χορεύουν.',
    attribution: 'Alexander Pope',
  },
];

const DAY_MS = 86_400_000;

/**
 * Any locale other than exactly `el` gets the English list. The date can be passed in, so tests
 * don't depend on the clock.
 */
export function getDailyQuote(locale: string, date = new Date()): DailyQuote {
  const quotes = locale === 'el' ? QUOTES_EL : QUOTES_EN;
  // Day 0 of January is the last day of December before it, which makes 1 January day 1 rather
  // than day 0.
  const lastOfDecember = new Date(date.getFullYear(), 0, 0).getTime();
  const dayOfYear = Math.floor((date.getTime() - lastOfDecember) / DAY_MS);
  // With eight quotes, 8 January gives index 0, and 9 January gives index 1 again, like 1 January.
  // The cast holds because the remainder is always within the list, which is never empty.
  return quotes[dayOfYear % quotes.length] as DailyQuote;
}
