/** Checks the pace of a text: long sentences, runs of short ones, repeated openings and very short paragraphs. */
import { countWords } from '../../../shared/text/countWords';
import type { WritingIssue } from '../../i18n';
import { beginningOf, LONGEST_EXCERPT } from './grammar';
import { cutParagraphs, cutSentences, type Sentence } from './sentences';

export interface PacingIssue extends WritingIssue {
  id: string;
  severity: 'warning' | 'suggestion';
  excerpt: string;
}

/**
 * The word limits are inclusive: a sentence of 32 words is long, and one of 6 words is short.
 */
const LONG_SENTENCE_WORDS = 32;
const SHORT_SENTENCE_WORDS = 6;
const RAPID_SHORT_RUN = 4;
const SHORT_PARAGRAPH_WORDS = 3;
const SHORTEST_OPENING = 3;
const MOST_ISSUES = 30;

type Found = Omit<PacingIssue, 'id'>;
type MeasuredSentence = Sentence & { words: number };

function longSentences(sentences: MeasuredSentence[]): Found[] {
  return sentences
    .filter(({ words }) => words >= LONG_SENTENCE_WORDS)
    .map(({ text, words: count }) => ({
      ...{ severity: 'warning', messageKey: 'longSentence', messageParams: { count } },
      excerpt: beginningOf(text),
    }));
}

/**
 * The run starts over after a finding, so eight short sentences in a row give two findings, at
 * indexes 3 and 7, while seven give only one.
 */
function shortSentencesInARow(sentences: MeasuredSentence[]): Found[] {
  let run = 0;
  return sentences.flatMap(({ words }, at) => {
    run = words <= SHORT_SENTENCE_WORDS ? run + 1 : 0;
    if (run < RAPID_SHORT_RUN) return [];
    run = 0;
    // A run of four has just ended here, so `at` is at least 3 and the slice cannot start below
    // zero. At index 3 it takes the sentences 1 to 3.
    const last = sentences.slice(at - 2, at + 1).map(({ text }) => text);
    return { severity: 'suggestion', messageKey: 'rapidShortSentences', excerpt: last.join(' ') };
  });
}

function repeatedOpenings(sentences: MeasuredSentence[]): Found[] {
  const openings = sentences.map(({ text }) => text.match(/^\S+/)?.[0].toLowerCase() ?? '');
  return sentences.flatMap(({ text }, at) => {
    const opening = openings[at] ?? '';
    // At the first two sentences an index is negative and reads undefined, which equals no
    // opening. A fourth sentence with the same opening is a further finding.
    const isRepeated = openings[at - 1] === opening && openings[at - 2] === opening;
    if (opening.length < SHORTEST_OPENING || !isRepeated) return [];
    return {
      ...{ severity: 'suggestion', messageKey: 'repeatedOpenings', messageParams: { word: opening } },
      excerpt: text,
    };
  });
}

/**
 * A closing quotation mark or bracket may follow the mark: "Why?" in quotes is not short, but "Not
 * yet." is.
 */
const isShort = (text: string): boolean =>
  countWords(text) <= SHORT_PARAGRAPH_WORDS && !/[?!]["'”’»)]*$/.test(text);

const shortParagraphs = (_: MeasuredSentence[], text: string): Found[] =>
  cutParagraphs(text)
    .filter(isShort)
    .map((excerpt) => ({ severity: 'suggestion', messageKey: 'fragmentParagraph', excerpt }));

/**
 * The order decides what the limit cuts off: 30 long sentences leave no room for findings of the
 * later rules.
 */
const RULES: ((sentences: MeasuredSentence[], text: string) => Found[])[] = [
  longSentences,
  shortSentencesInARow,
  repeatedOpenings,
  shortParagraphs,
];

/** Returns at most 30 issues, in the order of the rules. */
export function checkPacing(text: string): PacingIssue[] {
  const sentences = cutSentences(text).map((sentence) => ({ ...sentence, words: countWords(sentence.text) }));
  // Numbered after the cut, so ids run from pace-0 without gaps and are unique only within one
  // result.
  return RULES.flatMap((rule) => rule(sentences, text))
    .slice(0, MOST_ISSUES)
    .map((issue, number) => ({
      ...issue,
      id: `pace-${number}`,
      excerpt: issue.excerpt.slice(0, LONGEST_EXCERPT),
    }));
}
