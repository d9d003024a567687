import type { Editor } from '@tiptap/core';
import type { EditorState, Transaction } from '@tiptap/pm/state';

/** A name that is being typed after "@". */
export interface MentionRange {
  query: string;
  /** The position of the "@". */
  from: number;
  /** The position of the caret. */
  to: number;
}

/** The typed name, and the position of its menu in the window. */
export interface MentionState extends MentionRange {
  top: number;
  left: number;
  /** The upper edge of the caret's line: without room below it, the menu opens above. */
  lineTop: number;
}

const LONGEST_QUERY = 80;
const MOST_WORDS = 6;
const MENU_GAP = 6;

/** The words of a name, with one space between them and at most one at the end. */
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
  // Code blocks often contain an "@", but can't contain mentions: no menu opens there.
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

/** Where an edit has moved the "@" whose menu was closed; null if it was deleted. */
export function mapDismissedMentionFrom(from: number | null, transaction: Transaction): number | null {
  if (from === null || !transaction.docChanged) return from;
  const { pos, deleted } = transaction.mapping.mapResult(from, 1);
  return deleted ? null : pos;
}
