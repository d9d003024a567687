/*
 * Writes titles, sentences, paragraphs and chapters for a book by picking patterns and filling
 * their gaps. A chapter is built from paragraphs and a paragraph from sentences, and both
 * sentences and story titles end in #fill, which inserts people, pronouns and words and then
 * repairs capitals and articles. Choices are drawn from one Chance, so the same seed gives the
 * same text only as long as the calls come in the same order. Two fields carry over between calls:
 * the patterns used last, and the person whom the pronouns mean.
 */
import type { SampleBook } from './books';
import type { Chance } from './random';

/*
 * The words for placeholders in sentences: {thing} becomes one from the list "thing". The rest comes from the book: {A}
 * and {B} are people, {they}, {them} and {their} are pronouns of {A}, and {place} is the setting.
 */
const WORDS: Record<string, readonly string[]> = {
  thing: [
    'the lamp',
    'the ledger',
    'the blue cup',
    'the spare key',
    'the folded map',
    'the second letter',
    'the old coat',
    'the tin box',
    'the broken oar',
    'the photograph',
    'the brass scale',
    'the loaf',
    'the rope',
    'the small knife',
    'the borrowed book',
    'the empty chair',
    'the clock on the shelf',
    'the torn page',
    'the bottle of ink',
    'the umbrella',
  ],
  spot: [
    'the kitchen',
    'the yard',
    'the landing',
    'the back stairs',
    'the lane',
    'the quay',
    'the chapel steps',
    'the orchard wall',
    'the boathouse',
    'the post office',
    'the upper road',
    'the market',
    'the bridge',
    'the long room',
    'the gate',
  ],
  hour: [
    'before breakfast',
    'a little after six',
    'by noon',
    'towards evening',
    'when the bells had stopped',
    'after supper',
    'in the last of the light',
    'on the third day',
    'at first light',
    'when the shops were closing',
    'well past midnight',
  ],
  weather: [
    'The wind had gone round to the north',
    'It had stopped raining without anybody noticing',
    'The fog came up to the windows and stayed there',
    'There was frost on the inside of the glass',
    'The sky was the colour of a washed slate',
    'It was warm for the time of year',
    'A thin rain fell as if it had been asked to',
    'The sun came out for as long as it takes to peel an apple',
    'Snow lay on the sills like bread left to rise',
  ],
  sound: [
    'a door somewhere below',
    'the pump in the yard',
    'a cart on the stones',
    'somebody laughing two houses away',
    'the stove ticking as it cooled',
    'a dog that had changed its mind',
    'the gulls',
    'water in the pipes',
    'a chair being moved with care',
    'the wind trying the latch',
  ],
  manner: [
    'as if it might wake',
    'without looking at it',
    'with both hands',
    'the way one puts down a sleeping child',
    'and then moved it an inch to the left',
    'as though there had been a rule about it',
    'and wiped the place where it had stood',
    'more gently than it deserved',
  ],
  truth: [
    'nobody had asked',
    'the money was gone',
    'it had never been about the house',
    'they would not be back by Sunday',
    'one of them was lying',
    'there had been a second visitor',
    'the road was shorter than they said',
    'it could still be mended',
    'somebody had got there first',
    'she had known all along',
  ],
  feeling: [
    'tired',
    'ashamed',
    'nearly happy',
    'older',
    'caught',
    'quite calm',
    'foolish',
    'certain',
    'a little afraid',
    'relieved',
  ],
  trade: [
    'the baker',
    'the postmistress',
    'the schoolmaster',
    'a carter from over the hill',
    'the doctor',
    'the widow next door',
    'the man who mended clocks',
    'two fishermen',
  ],
  amount: ['three', 'four', 'eleven', 'nineteen', 'twenty-six', 'forty'],
  habit: [
    'a walk',
    'a list',
    'one page',
    'ten minutes by the clock',
    'a cup of tea',
    'the same chair',
    'a blunt pencil',
    'a closed door',
  ],
  fault: [
    'an adverb',
    'a borrowed phrase',
    'the first paragraph',
    'a clever ending',
    'the word “suddenly”',
    'a second example',
    'an apology',
    'half of the tools',
  ],
  reader: [
    'a friend who is tired',
    'somebody on a train',
    'your sister',
    'a stranger with ten minutes',
    'yourself in two years',
  ],
};

/**
 * A pattern may begin with a gap whose words are in lower case, such as {hour} or {trade}, because
 * #fill capitalizes the start. The words for a gap must fit each pattern that uses it, here and in
 * the other lists.
 */
const STORY = [
  '{weather}.',
  '{weather}, and {A} took it personally.',
  '{A} put {thing} on the table {manner}.',
  '{hour} {A} went down to {spot}, because {they} had said {they} would.',
  'From {spot} one could hear {sound}.',
  '{B} was already at {spot}, and did not seem surprised.',
  'It was the sort of silence in which {sound} counts as conversation.',
  '{A} thought about {thing}, and then about why {they} was thinking about it.',
  'There were {amount} steps from {spot} to the door, and {A} had counted them too often to be wrong.',
  'In {place} people said good morning as if it were a question.',
  '{trade} had seen nothing, and described it at length.',
  'It came to {A} slowly that {truth}.',
  '{B} looked at {thing} and then, for rather longer, out of the window.',
  '{They} felt {feeling}, which was not what {they} had come for.',
  'For a while neither of them spoke.',
  'The trouble with {place} was that everything in it had happened before.',
  '{A} had promised {their} mother {amount} things, and kept the easy ones.',
  'Somebody had moved {thing}.',
  'If {B} knew that {truth}, it did not show.',
  '{hour}, {trade} came by with a story about {spot} that was probably true.',
  '{A} laughed, and was sorry, and laughed again.',
  'The light went along the wall and stopped at {thing}.',
  'Nobody in {place} locked a door, and nobody ever went in.',
  '{They} had the {feeling} look of somebody who has packed too early.',
  '{B} said it would keep until the morning, and it very nearly did.',
  'What {A} remembered afterwards was {sound}.',
  '{They} left {thing} where it was, and that was the mistake.',
  'By the time they reached {spot} the argument had worn through to the lining.',
];

/**
 * Used by paragraph() for stories, one pattern as a whole paragraph. A question here is followed
 * by a dash, because #fill capitalizes a small letter after a closing quote with a question mark:
 * “Why?” said would become “Why?” Said.
 */
const SPEECH = [
  '“You might have told me,” said {B}.',
  '“I did tell you,” said {A}. “You were looking for {thing}.”',
  '“Is it far?” — “It depends who is asking,” said {B}.',
  '“We could go by {spot}.”',
  '“Nobody goes by {spot}.”',
  '“Then nobody will see us,” said {A}.',
  '“What did {trade} want?” — “To be asked in.”',
  '“I thought that {truth},” {B} said at last.',
  '“Leave {thing},” said {A}. “Leave all of it.”',
  '“You’re cold.” — “I’m thinking. It looks the same.”',
  '“It isn’t a secret,” said {B}, “it’s just something I haven’t said.”',
  '“And if it rains?” — “Then we shall be wet, and right.”',
];

const MEMORY = [
  '{weather}, which is how I know that it was that year.',
  'I kept {thing} for {amount} years, and lost it in a week of tidying.',
  '{A} never threw anything away, and never found it again.',
  'We had {amount} chairs and no two people who could agree where to put them.',
  'What I see when I think of {place} is {thing}, and the dust that kept its shape.',
  'I was told later that {truth}; at the time I was only told to wash my hands.',
  'Nobody explained {sound} to a child, so I explained it to myself.',
  'I have written this paragraph {amount} times, and it has been raining in all of them.',
  'My job was to carry {thing} to {spot} and to be thanked for it.',
  'It is possible that I made this up. {A} would have said so, and then told it worse.',
  'I was {feeling}, and I took it for hunger.',
  '{hour} somebody always went to {spot} to see whether the post had come.',
  'I still have the list. It says: string, lemons, {amount} envelopes, an answer.',
  'We did not say goodbye in {place}. We said: mind the step.',
];

/**
 * These patterns use neither {A}, {B} nor {place}, so guidebook text does not mention the people
 * or the setting.
 */
const ADVICE = [
  'Begin with {habit}. It will not make the work better, but it makes it begin.',
  'When in doubt, take out {fault}.',
  'Write it for {reader}.',
  'Most pages are saved by removing {fault} and leaving the rest alone.',
  'You need less than you think: {habit}, and something to stop you getting up.',
  'If it takes longer than {amount} minutes, it is two jobs.',
  'Nobody has ever finished anything by buying {thing}.',
  'Keep {habit} for the days on which nothing else works.',
  'Try it aloud. The ear finds {fault} long before the eye does.',
  'Put the date on it. You will not remember, whatever you believe now.',
  'There are {amount} ways of doing this, and the one that you will keep up is the right one.',
  'Do it badly on Monday, so that there is something to mend on Tuesday.',
  'Stop while you still know what comes next.',
  'The mistake to avoid is {fault}. The mistake to enjoy is everything else.',
  'Imagine {reader} asking you what you mean, and write down the answer.',
];

/**
 * Filled from TITLE_WORDS, while {name}, {place} and {other} come from the book or from #fill. The
 * plural is made by adding an s, so a new noun has to allow that. The fixed “An” before {weekday}
 * needs words that begin with a vowel sound, since #fill turns “A” into “An” but not back.
 */
const TITLES = [
  'The {noun}',
  'A {noun} for {name}',
  'What the {noun} Knew',
  '{number} {noun}s',
  '{name} Goes Down',
  'The {adjective} {noun}',
  'No {noun} After Dark',
  'Under the {noun}',
  'The {noun} and the {other}',
  'An {weekday} in {place}',
  'What {name} Said',
  'The Other {noun}',
  '{name}, Alone',
  'Before the {noun}',
  'The {noun} Comes Back',
  'Half a {noun}',
  'Somebody’s {noun}',
];
const TITLE_WORDS: Record<string, readonly string[]> = {
  noun: [
    'Lamp',
    'Bridge',
    'Letter',
    'Orchard',
    'Key',
    'Ledger',
    'Window',
    'Stair',
    'Bell',
    'Coat',
    'River',
    'Wall',
    'Kettle',
    'Gate',
    'Garden',
    'Boat',
    'Visitor',
    'Map',
    'Oar',
    'Stone',
    'Field',
    'Mirror',
  ],
  adjective: ['Second', 'Quiet', 'Borrowed', 'Long', 'Last', 'Empty', 'Crooked', 'Patient', 'Wrong', 'Small'],
  number: ['Three', 'Four', 'Seven', 'Eleven', 'Forty'],
  weekday: ['Afternoon', 'Evening', 'Hour', 'Argument', 'Answer'],
};

/**
 * Taken in this order, so a guidebook's first chapter is “Where to Begin”.
 */
const ADVICE_TITLES = [
  'Where to Begin',
  'The First Ten Minutes',
  'Less, and Sooner',
  'What to Leave Out',
  'On Getting Stuck',
  'Tools You Already Own',
  'Doing It Badly',
  'The Second Look',
  'Asking Somebody',
  'When to Stop',
  'A Week of Small Steps',
  'Keeping It Up',
  'Mending',
  'Lists That Help',
  'The Long Middle',
  'Small Rooms',
  'Early or Late',
  'Noise',
  'What Nobody Tells You',
  'Starting Again',
  'Good Enough',
  'The Last Tenth',
  'Showing It',
  'Rest',
];

/**
 * Each title must be followed by a space, so a name that merely begins with the same letters does
 * not match. The lower-case “the” covers people known by a description, such as “the neighbour”.
 */
const TITLES_OF_PEOPLE =
  /^(Old|Father|Mr|Uncle|Aunt|Widow|Dr|Captain|Sergeant|Inspector|Signor|Grandma|the) /;

/**
 * “Tam Ottery” becomes “Tam”, but “Widow Tarn” stays whole, because its first word alone would not
 * name anybody.
 */
export const shortName = (name: string): string =>
  TITLES_OF_PEOPLE.test(name) ? name : (name.split(' ')[0] ?? name);

/**
 * Looks past an opening quotation mark, so “leave it” in quotes gets its capital too. The u flag
 * is needed for \p{Ll}, which matches small letters beyond a to z. Text that begins with a capital
 * or a digit is returned unchanged.
 */
const capitalized = (text: string): string =>
  text.replace(/^(“?)(\p{Ll})/u, (_, quote: string, letter: string) => quote + letter.toUpperCase());

/**
 * Returns the list itself and not a copy, which lets paragraph() recognize a story by comparing
 * with STORY. Kinds other than memoir and guidebook, and a missing kind, count as stories.
 */
const voiceOf = ({ kind }: SampleBook) =>
  kind === 'memoir' ? MEMORY : kind === 'guidebook' ? ADVICE : STORY;

/** Generates texts with the people and places of a book. */
export class Prose {
  readonly #book: SampleBook;
  /**
   * Held by reference: each choice made here moves it on, so anything else that draws from the
   * same Chance changes the texts that follow.
   */
  readonly #chance: Chance;
  /**
   * The last ten patterns at most, oldest first, shared by narration and speech.
   */
  #latest: string[] = [];
  /** The index of the person that the paragraph is about, to whom "she" or "he" refers. */
  #hero = 0;

  constructor(book: SampleBook, chance: Chance) {
    this.#book = book;
    this.#chance = chance;
  }

  /**
   * A guidebook takes its titles from the fixed list of 24 and then the same 24 as exercises, so
   * it gets 48 at most. Other kinds draw theirs, and {name} in them is the current #hero, which is
   * the first person of the cast until paragraph() has run.
   */
  chapterTitles(count: number): string[] {
    if (this.#book.kind === 'guidebook')
      return [...ADVICE_TITLES, ...ADVICE_TITLES.map((title) => `Exercise: ${title}`)].slice(0, count);
    // The set drops repeated titles and keeps the order in which they were first drawn. The loop
    // ends when `count` different titles exist, so `count` must stay within what the patterns and
    // words can form.
    const titles = new Set<string>();
    while (titles.size < count) titles.add(this.#fill(this.#chance.of(TITLES), TITLE_WORDS));
    return [...titles];
  }

  /** Returns the HTML of about `words` words, with some scene breaks. */
  chapter(words: number): string {
    const blocks: string[] = [];
    // Checks the length before each paragraph, so the last one may run over: with a target of 100
    // and paragraphs of 40, 45 and 30 words, the chapter has 115. A dash between spaces counts as
    // a word, a scene break does not. A target of 0 gives no blocks.
    for (let written = 0; written < words; ) {
      const paragraph = this.paragraph();
      written += paragraph.split(' ').length;
      blocks.push(`<p>${paragraph}</p>`);
      // A chance of 3 in 100 after each paragraph, the last one included, so a chapter can end
      // with a break.
      if (this.#chance.next() < 0.03) blocks.push('<p>* * *</p>');
    }
    return blocks.join('');
  }

  paragraph(): string {
    const voice = voiceOf(this.#book);
    // Settled before the sentences are made, so that “she” or “he” means one person throughout the
    // paragraph. Both bounds are included: two or more people give index 0 or 1, a single person
    // gives 0. An empty cast also gives 0, since the range then has a width of 0, and #fill
    // supplies a substitute.
    this.#hero = this.#chance.between(0, Math.min(1, this.#book.cast.length - 1));
    // The voice is tested first, so memoirs and guidebooks do not use up a random number here.
    if (voice === STORY && this.#chance.next() < 0.35) return this.sentence(SPEECH);
    // The length, from 2 to 6, is drawn once, before the sentences.
    return Array.from({ length: this.#chance.between(2, 6) }, () => this.sentence(voice)).join(' ');
  }

  /**
   * Can also be called without paragraph(), in which case #hero stays where it was, at first on
   * the first person of the cast.
   */
  sentence(patterns: readonly string[] = voiceOf(this.#book)): string {
    // Leaves out the patterns used lately. SPEECH, the shortest list passed in here, has 12
    // patterns, so at least two remain. The fallback to the full list matters for a list of ten or
    // fewer.
    const fresh = patterns.filter((pattern) => !this.#latest.includes(pattern));
    const pattern = this.#chance.of(fresh.length ? fresh : patterns);
    // Keeps nine old patterns and adds the new one, which makes the limit of ten. The pattern is
    // stored unfilled, so the same sentence with other words counts as a repetition.
    this.#latest = [...this.#latest.slice(-9), pattern];
    return this.#fill(pattern, WORDS);
  }

  #fill(pattern: string, words: Record<string, readonly string[]>): string {
    const { cast, place } = this.#book;
    // The cast holds pairs of name and pronoun. The substitute stands in when the cast is empty.
    const [first, pronoun] = cast[this.#hero] ?? ['Odile', 'she'];
    const others = cast.map(([name]) => name).filter((name) => name !== first);
    const isShe = pronoun === 'she';
    // Made once for each pattern, so {B} is the same person wherever it occurs in it. The draws
    // for {B} and {other} happen even if the pattern lacks those gaps, so removing one would shift
    // later choices. With nobody else in the cast, {B} is “the neighbour”, which shortName leaves
    // whole because of its “the”.
    const fixed: Record<string, string> = {
      A: shortName(first),
      B: shortName(others.length ? this.#chance.of(others) : 'the neighbour'),
      name: capitalized(shortName(first)),
      place,
      other: this.#chance.of(TITLE_WORDS.noun ?? []),
      they: pronoun,
      They: isShe ? 'She' : 'He',
      them: isShe ? 'her' : 'him',
      their: isShe ? 'her' : 'his',
    };
    // Names and pronouns come before the word lists. A gap from a list is drawn anew at each
    // occurrence, so {thing} twice in one pattern may give two things. Inserted words are not
    // searched for further gaps.
    const filled = pattern.replace(
      /\{(\w+)\}/g,
      (_, gap: string) => fixed[gap] ?? this.#chance.of(words[gap] ?? ['']),
    );
    // The article is changed only before a capital vowel, which suits titles: “A Orchard” becomes
    // “An Orchard”, and “Half a Oar” becomes “Half an Oar”. The last step capitalizes sentences
    // after the first, as when {A} is a name with a small “the” and follows a full stop.
    return capitalized(filled)
      .replace(/\b([Aa]) (?=[AEIOU])/g, '$1n ')
      .replace(/([.?!]”?) (\p{Ll})/gu, (_, end: string, letter: string) => `${end} ${letter.toUpperCase()}`);
  }
}
