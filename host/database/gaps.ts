import { isUtf8 } from 'node:buffer';
import { randomUUID } from 'node:crypto';
import { say } from '../shell/language';
import type { Value } from './engine';

/** Stands for what is lost of a text until it is marked. No text that was read holds half a letter. */
export const GAP = '\ud800';
const MARK = ' […] ';

/** Puts a mark in the place of each gap, and of the tag that was cut off. */
export const markGaps = (text: string): string =>
  text
    .split(/\ud800+/)
    .map((part, i, parts) => (i < parts.length - 1 ? part.replace(/<[^<>]*$/, '') : part))
    .join(MARK);

export interface Range {
  start: number;
  end: number;
}

/** So many bytes are looked at together, and no fewer than `LEAST`. */
const PIECE = 32;
const LEAST = 16;
const ZEROS = Buffer.alloc(LEAST);

/** No old encoding has these letters. The last are flash memory that was erased. */
const NO_LETTERS = /[^\t-\r -\xff]|\xff{16}/;

/**
 * Where a disk has lost or exchanged texts that lie in `bytes`. It does so by whole blocks. What an author has brought
 * and is no text either, as the zeros of UTF-16 or an old encoding, begins and ends anywhere within them.
 */
export function findGaps(
  bytes: Buffer,
  texts: Range[],
  blockEnd: (at: number) => number,
  isUtf16: boolean,
): Range[] {
  const isText = (start: number, end: number) => {
    const piece = bytes.subarray(start, end);
    return !piece.includes(ZEROS) && (isUtf16 || isUtf8(piece) || isUtf8(wholeLetters(piece)));
  };
  const isBlank = (start: number) => bytes.subarray(start, start + LEAST).equals(ZEROS);
  const gaps: Range[] = [];
  /** What is no text at the moment. */
  let rest: { start: number; isFromBlock: boolean; isAlien: boolean } | null = null;
  let lastEnd = 0; // of the block that was looked at last
  for (const { start, end: said } of texts) {
    const end = Math.min(said, bytes.length); // it may be cut off
    const isSound = end - start < LEAST || isText(start, end);
    for (let at = start, next = end; at < end; at = next) {
      const block = blockEnd(at);
      if (!isSound) next = Math.min(at + PIECE, block, end);
      if (next - at < LEAST) continue;
      const isNewBlock = block !== lastEnd;
      if (isSound || (isText(at, next) && !isCode(bytes.subarray(at, next)))) {
        if (rest) {
          const { isFromBlock, isAlien } = rest;
          // Where the end of another text lies now, only one side is that of a block: its page is empty behind it.
          const isGap =
            isFromBlock && isNewBlock
              ? isAlien
              : isFromBlock
                ? isBlank(rest.start) && bytes[rest.start - 1] !== 0
                : isNewBlock && isBlank(lastEnd - LEAST) && bytes[lastEnd] !== 0;
          if (isGap) gaps.push({ start: rest.start, end: isNewBlock ? lastEnd : at });
        }
        rest = null;
      } else {
        rest ??= { start: isNewBlock ? lastEnd : at, isFromBlock: isNewBlock, isAlien: false };
        rest.isAlien ||= NO_LETTERS.test(bytes.toString('latin1', at, next));
      }
      lastEnd = blockEnd(next - 1);
    }
  }
  if (rest?.isFromBlock && rest.isAlien) gaps.push({ start: rest.start, end: Number.POSITIVE_INFINITY });
  return gaps;
}

/** Three different letters of those that nobody writes: UTF-16 has one or two for each of its alphabets. */
const isCode = (piece: Buffer): boolean =>
  new Set(piece.filter((byte) => byte > 0 && byte < 32 && (byte < 9 || byte > 13))).size > 2;

/** Without the halves of letters at its ends: a block may begin and end within one. */
export function wholeLetters(bytes: Buffer): Buffer {
  const isRest = (at: number) => ((bytes[at] ?? 0) & 0xc0) === 0x80;
  let start = 0;
  while (start < 3 && isRest(start)) start++;
  let last = bytes.length - 1;
  while (last > bytes.length - 4 && isRest(last)) last--;
  const first = bytes[last] ?? 0;
  const length = first < 0xc0 ? 1 : first < 0xe0 ? 2 : first < 0xf0 ? 3 : 4;
  return bytes.subarray(start, last + length > bytes.length ? last : bytes.length);
}

export const MOMENTS = ['created_at', 'updated_at'];

const isOurOwn = (column: string): boolean => /^id$|_id$|_at$|^type$/.test(column);

/** Half an id or half a date is none. */
export const isLost = (column: string, value: Value | undefined): boolean =>
  typeof value === 'string' && (value.includes(GAP) || (isOurOwn(column) && /[\0\ufffd]/.test(value)));

/** Also a part of a row may lie in the lost block. */
export function readable(column: string, value: Value): Value {
  if (typeof value !== 'string' || !isLost(column, value)) return value;
  const rest = markGaps(value);
  if (column === 'content') return rest;
  return isOurOwn(column) || rest === MARK ? inPlaceOf(column) : rest;
}

/** For a value that is lost and has to be there. A chapter without its book comes into one that `rescue` makes. */
export function inPlaceOf(column: string): Value {
  if (MOMENTS.includes(column)) return new Date().toISOString();
  if (column === 'id') return randomUUID();
  if (column === 'title' || column === 'name') return say('Recovered');
  return { type: 'note', parent_id: 'lost' }[column] ?? null;
}
