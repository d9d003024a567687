import type { Editor } from '@tiptap/core';
import type { EditorState, Transaction } from '@tiptap/pm/state';

/** A name that is being typed after "@". */
export interface MentionRange {
  query: string;
  /** Of the "@". */
  from: number;
  /** Of the caret. */
  to: number;
}

/** Where in the window its menu stands. */
export interface MentionState extends MentionRange {
  top: number;
  left: number;
  /** Where the line begins that is being written. */
  lineTop: number;
}

const LONGEST_QUERY = 80;
const MOST_WORDS = 6;
const MENU_GAP = 6;

/** Words as names have them, one space between them and at most one at the end. */
const mentionText = /^(?:[\p{L}\p{M}\p{N}_'’.-]+(?: [\p{L}\p{M}\p{N}_'’.-]+)* ?)?$/u;

/** The name after the last "@" before the caret, unless that "@" belongs to a word such as an address. */
export function parseEntityMention(textBeforeCaret: string): { query: string; rawLength: number } | null {
  const at = textBeforeCaret.lastIndexOf('@');
  if (at < 0 || !/^[\s([{]?$/.test(textBeforeCaret.charAt(at - 1))) return null;
  const typed = textBeforeCaret.slice(at + 1);
  const isTooLong = typed.length > LONGEST_QUERY || typed.trim().split(/ +/).length > MOST_WORDS;
  return isTooLong || !mentionText.test(typed) ? null : { query: typed.trimEnd(), rawLength: typed.length };
}

export function readEntityMentionRange({ selection, schema }: EditorState): MentionRange | null {
  const { $from, empty } = selection;
  const mark = schema.marks.entityMention;
  // A block of code holds no mentions, but many an "@".
  if (!empty || !mark || !$from.parent.isTextblock || !$from.parent.type.allowsMarkType(mark)) return null;
  const before = $from.parent.textBetween(0, $from.parentOffset, null, ({ type }) =>
    type.name === 'hardBreak' ? '\n' : '\uFFFC',
  );
  const mention = parseEntityMention(before);
  return mention && { query: mention.query, from: $from.pos - mention.rawLength - 1, to: $from.pos };
}

export function readMentionState({ state, view }: Editor): MentionState | null {
  const range = readEntityMentionRange(state);
  if (!range) return null;
  const { top: lineTop, bottom, left } = view.coordsAtPos(range.to);
  return { ...range, top: bottom + MENU_GAP, left, lineTop };
}

/** Follows the "@" whose menu was closed through an edit; null once it was deleted. */
export function mapDismissedMentionFrom(from: number | null, transaction: Transaction): number | null {
  if (from === null || !transaction.docChanged) return from;
  const { pos, deleted } = transaction.mapping.mapResult(from, 1);
  return deleted ? null : pos;
}
