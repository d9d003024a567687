/** The messages of the grammar and pacing checks. An unknown `messageKey` is shown as it is. */
import type { Translator } from '../translate';

export interface WritingIssue {
  messageKey: string;
  messageParams?: Record<string, string | number>;
}

const GRAMMAR_MESSAGES = new Set([
  'repeatedWord',
  'extraSpaces',
  'removeSpaceBeforePunctuation',
  'informalPhrasing',
  'tighterPhrase',
  'passiveVoice',
  'longSentence',
]);
const PACE_MESSAGES = new Set([
  'longSentence',
  'rapidShortSentences',
  'repeatedOpenings',
  'fragmentParagraph',
]);

const message = (known: Set<string>, group: string, issue: WritingIssue, t: Translator): string => {
  const { word = '', count = 0 } = issue.messageParams ?? {};
  return known.has(issue.messageKey)
    ? t(`labels.${group}.${issue.messageKey}`, { word, count: Number(count) })
    : issue.messageKey;
};

export const getGrammarIssueMessage = (issue: WritingIssue, t: Translator): string =>
  message(GRAMMAR_MESSAGES, 'grammarCheck', issue, t);

export const getPaceIssueMessage = (issue: WritingIssue, t: Translator): string =>
  message(PACE_MESSAGES, 'paceCheck', issue, t);
