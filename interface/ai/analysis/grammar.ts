/** Checks grammar and wording with regular expressions for English, without a language model. */
import { countWords } from '../../../shared/text/countWords';
import type { WritingIssue } from '../../i18n';
import { cutSentences } from './sentences';

export interface GrammarIssue extends WritingIssue {
  id: string;
  type: 'grammar' | 'clarity' | 'style' | 'consistency';
  severity: 'error' | 'warning' | 'suggestion';
  excerpt: string;
  /** The proposed replacement for the excerpt. */
  suggestion?: string;
}

const MOST_ISSUES = 40;
const MOST_WORDS = 40;
export const LONGEST_EXCERPT = 120;

interface Rule extends Pick<GrammarIssue, 'type' | 'severity' | 'messageKey'> {
  pattern: RegExp;
  suggest?(match: RegExpExecArray): string | undefined;
  params?(match: RegExpExecArray): WritingIssue['messageParams'];
}

/** Matches whole words. `\b` knows only ASCII letters, and would find a repeated "r" in "für Rückkehr". */
const word = (pattern: string): RegExp =>
  new RegExp(`(?<![\\p{L}\\p{M}\\p{N}_])(?:${pattern})(?![\\p{L}\\p{M}\\p{N}_])`, 'giu');

const STANDARD_FORMS: Record<string, string> = {
  'could of': 'could have',
  'should of': 'should have',
  'would of': 'would have',
};

const RULES: Rule[] = [
  {
    pattern: word('([a-z]+)\\s+\\1'),
    ...{ type: 'consistency', severity: 'warning', messageKey: 'repeatedWord' },
    suggest: ([, repeated]) => repeated,
    params: ([, repeated = '']) => ({ word: repeated }),
  },
  {
    pattern: / {2,}/g,
    ...{ type: 'grammar', severity: 'warning', messageKey: 'extraSpaces' },
    suggest: () => ' ',
  },
  {
    // The lookbehind lets a match start only at the first of several blanks: many would take quadratic time otherwise.
    pattern: /(?<!\s)\s+[,.!?;:]/g,
    ...{ type: 'grammar', severity: 'warning', messageKey: 'removeSpaceBeforePunctuation' },
    suggest: ([match]) => match.trim(),
  },
  {
    // "could of" is an error, but not in "They could of course".
    pattern: word("(?:could|should|would) of(?! course\\b)|ain't|gonna|wanna"),
    ...{ type: 'grammar', severity: 'error', messageKey: 'informalPhrasing' },
    suggest: ([match]) => STANDARD_FORMS[match.toLowerCase()],
  },
  {
    pattern: word('very unique|quite unique|really very|in order to|due to the fact that'),
    ...{ type: 'clarity', severity: 'suggestion', messageKey: 'tighterPhrase' },
    suggest: ([match]) => (match === 'in order to' ? 'to' : undefined),
  },
  {
    pattern: word('(?:am|is|are|was|were|be|been|being)\\s+\\w+ed'),
    ...{ type: 'style', severity: 'suggestion', messageKey: 'passiveVoice' },
  },
];

/** Returns at most 40 issues, in the order of the rules. */
export function checkGrammar(text: string): GrammarIssue[] {
  const issues: Omit<GrammarIssue, 'id'>[] = [];
  for (const rule of RULES) {
    for (const match of text.matchAll(rule.pattern)) {
      if (issues.length === MOST_ISSUES) break;
      issues.push(issueOf(rule, match));
    }
  }
  return [...issues, ...longSentences(text)]
    .slice(0, MOST_ISSUES)
    .map((issue, number) => ({ id: `grammar-${number}`, ...issue }));
}

function issueOf(
  { pattern: _, suggest, params, ...rule }: Rule,
  match: RegExpExecArray,
): Omit<GrammarIssue, 'id'> {
  const [suggestion, messageParams] = [suggest?.(match), params?.(match)];
  return {
    ...rule,
    ...(suggestion !== undefined && { suggestion }),
    ...(messageParams && { messageParams }),
    excerpt: match[0].trim().slice(0, LONGEST_EXCERPT),
  };
}

const longSentences = (text: string): Omit<GrammarIssue, 'id'>[] =>
  cutSentences(text).flatMap(({ isClosed, text: sentence }) => {
    const count = countWords(sentence);
    if (!isClosed || count <= MOST_WORDS) return [];
    return {
      ...{ type: 'clarity', severity: 'warning', messageKey: 'longSentence', messageParams: { count } },
      excerpt: beginningOf(sentence),
    };
  });

export const beginningOf = (sentence: string): string => `${sentence.slice(0, 100)}…`;
