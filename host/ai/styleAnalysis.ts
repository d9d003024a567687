/** Computes statistics of an author's prose. The tone is estimated from English words and the length of sentences. */

import type { DocumentRecord, StyleProfileRecord } from '../../shared/records';
import { htmlToText } from '../../shared/text/htmlToText';
import { GREEK_STOP_WORDS, wordsOf } from '../../shared/text/words';

type StyleAnalysis = Omit<
  StyleProfileRecord,
  'id' | 'projectId' | 'name' | 'sourceDocumentIds' | 'createdAt' | 'updatedAt' | 'summary' | 'tone'
> & { summary: string; tone: Tone };
type Tone = 'atmospheric' | 'direct' | 'expansive' | 'balanced';

/**
 * Splits at single spaces, so the lists below must have exactly one between words; a double space
 * would add an empty entry, which every text includes.
 */
const words = (text: string) => text.split(' ');

const stopWords = new Set([
  ...words(
    'a an and are as at be but by for from had has have he her his i in is it its of on or she that the their they this to was were with you',
  ),
  ...GREEK_STOP_WORDS,
]);
const ATMOSPHERIC_WORDS = words('dark quiet silence rain memory shadow night');
const DIRECT_WORDS = words('then now said looked went made');

/** The average number of words below which sentences count as short, and above which they count as long. */
const SENTENCE_LENGTH = { short: 12, long: 22 };
const COMPACT_PARAGRAPH_LENGTH = 45;
/**
 * An absolute count, not a share of the text, so a long book reaches it far more easily than a
 * single scene.
 */
const OVERUSED_FROM = 3;

export function analyzeDocuments(documents: readonly Pick<DocumentRecord, 'content'>[]): StyleAnalysis {
  // The blank line keeps the last paragraph of one document apart from the first of the next. A
  // sentence without a closing mark still runs on into the next document.
  const text = documents.map(({ content }) => htmlToText(content)).join('\n\n');
  const allWords = wordsOf(text);
  // The lookbehind leaves the mark with its sentence. The semicolon is the Greek question mark, so
  // it counts only after a Greek letter. A closing quote between mark and space prevents a split:
  // “Tide!” she cried. is one sentence.
  const sentenceCount = countPieces(text, /(?<=[.!?]|\p{Script=Greek};)\s+/u);
  const paragraphCount = countPieces(text, /\n{2,}/);
  // With no sentences this gives 0 instead of dividing zero by zero, so an empty text has a tone
  // and finite numbers to store.
  const averageSentenceLength = sentenceCount && allWords.length / sentenceCount;
  const averageParagraphLength = paragraphCount && allWords.length / paragraphCount;
  // Stop words are left out of this ranking only; `allWords` keeps them for the totals, the
  // averages and the phrases.
  const counts = countEach(allWords.filter((word) => !stopWords.has(word)));
  // The order matters below: the overused words are those among the first six that occur at least
  // three times.
  const commonWords = topEntries(counts, 12);
  const tone = estimateTone(text, averageSentenceLength);
  return {
    summary: buildSummary(tone, averageSentenceLength, averageParagraphLength, commonWords),
    ...{ wordCount: allWords.length, sentenceCount, paragraphCount },
    ...{ averageSentenceLength, averageParagraphLength },
    commonWords,
    commonPhrases: extractCommonPhrases(allWords, 10),
    overusedWords: commonWords.slice(0, 6).filter((word) => (counts.get(word) ?? 0) >= OVERUSED_FROM),
    tone,
  };
}

/**
 * Splitting an empty text still yields one empty piece, so blank pieces are dropped to make its
 * count 0.
 */
const countPieces = (text: string, border: RegExp): number =>
  text.split(border).filter((piece) => piece.trim() !== '').length;

/**
 * In a Map, a word such as "constructor" starts from nothing like the others; a plain object would
 * find an inherited property there.
 */
function countEach(entries: readonly string[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const entry of entries) counts.set(entry, (counts.get(entry) ?? 0) + 1);
  return counts;
}

// Created once, because a book has tens of thousands of phrases to sort, and saves have to wait meanwhile.
const { compare } = new Intl.Collator();

/** The most frequent entries first, equally frequent ones in alphabetical order. */
const topEntries = (counts: ReadonlyMap<string, number>, limit: number): string[] =>
  [...counts]
    .sort(([one, count], [other, otherCount]) => otherCount - count || compare(one, other))
    .slice(0, limit)
    .map(([entry]) => entry);

/** Pairs of adjacent words that occur more than once. They may span the end of a sentence. */
function extractCommonPhrases(allWords: readonly string[], limit: number): string[] {
  const counts = new Map<string, number>();
  for (let at = 1; at < allWords.length; at++) {
    const [word = '', next = ''] = [allWords[at - 1], allWords[at]];
    // One stop word is allowed: "the tide" is counted, "of the" is not.
    if (stopWords.has(word) && stopWords.has(next)) continue;
    const phrase = `${word} ${next}`;
    counts.set(phrase, (counts.get(phrase) ?? 0) + 1);
  }
  // Single pairs are dropped before sorting, which leaves a much shorter list to compare.
  return topEntries(new Map([...counts].filter(([, count]) => count > 1)), limit);
}

function estimateTone(text: string, averageSentenceLength: number): Tone {
  const lower = text.toLowerCase();
  // Counts how many entries of the list occur, not how often, and finds them inside longer words
  // too: "know" is a hit for "now".
  const hits = (list: string[]) => list.filter((word) => lower.includes(word)).length;
  // Checked first, so three such words outweigh any sentence length. The limits further down are
  // exclusive: averages of exactly 12 and 22 are balanced.
  if (hits(ATMOSPHERIC_WORDS) >= 3) return 'atmospheric';
  if (averageSentenceLength < SENTENCE_LENGTH.short || hits(DIRECT_WORDS) >= 4) return 'direct';
  return averageSentenceLength > SENTENCE_LENGTH.long ? 'expansive' : 'balanced';
}

function buildSummary(
  tone: Tone,
  averageSentenceLength: number,
  averageParagraphLength: number,
  commonWords: readonly string[],
): string {
  // Judged by length alone, so it may differ from the tone: four direct words with an average of
  // 15 give "direct" with "medium-length sentences".
  const sentences =
    averageSentenceLength < SENTENCE_LENGTH.short
      ? 'short, brisk sentences'
      : averageSentenceLength > SENTENCE_LENGTH.long
        ? 'longer, layered sentences'
        : 'medium-length sentences';
  const paragraphs =
    averageParagraphLength < COMPACT_PARAGRAPH_LENGTH
      ? 'compact paragraphs'
      : 'roomier paragraphs with more sustained movement';
  const vocabulary = commonWords.length
    ? ` Recurring vocabulary includes ${commonWords.slice(0, 5).join(', ')}.`
    : '';
  return `The current style profile reads as ${tone}, with ${sentences} and ${paragraphs}.${vocabulary}`;
}
