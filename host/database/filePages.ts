import { pushAll } from '../../shared/lists';
import type { Value } from './engine';
import { NO_TEXT } from './gaps';

/** A row, or an entry of an index, by the number that both share. */
export interface StoredRow {
  at: number;
  values: Value[];
}

interface Tree {
  rows: StoredRow[];
  isWhole: boolean;
}

const [INDEX_INNER, TABLE_INNER, INDEX_LEAF, TABLE_LEAF] = [2, 5, 10, 13];
const KINDS = [INDEX_INNER, TABLE_INNER, INDEX_LEAF, TABLE_LEAF];

/** In pages: what a disk has damaged may look like a row within another. */
const MOST_ROOM = 4;
/** How often all pages may be followed in vain. No damage comes near it, but a stranger's rows may all go on in one text. */
const MOST_ROUNDS = 100;

/**
 * A database file as SQLite lays it out. SQLite itself gives a table up at the first page that it can't read: here each
 * page speaks for itself, also when no way leads to it any more. Nothing in the file can make it run on.
 */
export class FilePages {
  readonly #file: Buffer;
  readonly #size: number;
  /** Of each page; what is behind belongs to others. */
  readonly #usable: number;
  readonly #encoding: number;
  /** What belongs to something that was read, or to nothing any more. */
  readonly #taken = new Set<number>();
  /** Those of them with the texts of the page that was read last. */
  #followed: number[] = [];
  /** So many bytes may the rows still have in the page that is being read: a stranger's may all lie in one place. */
  #room = 0;
  /** How many pages were followed so far. */
  #steps = 0;
  /** Rows whose text goes on in a page that is lost. */
  readonly #cut: { page: Buffer; at: number }[] = [];
  /** At the end: pages that belong together, and to no row that is known, by the first of them. */
  #scraps: Map<number, number[]> | null = null;

  constructor(file: Buffer) {
    this.#size = likeliestPageSize(file);
    const hasStart = saidPageSize(file) === this.#size;
    this.#usable = this.#size - (hasStart ? (file[20] ?? 0) : 0);
    this.#encoding = hasStart ? file.readUInt32BE(56) : 1;
    this.#file = file;
    const first = hasStart ? file.readUInt32BE(32) : 0;
    const isKnown = hasStart && (first === 0 || this.#listsFree(first));
    const lists = isKnown ? [first] : this.#numbers.filter((number) => this.#listsFree(number));
    for (const list of lists) this.#takeFree(list);
  }

  /** Deleted texts lie there, as they were. */
  #takeFree(list: number): void {
    for (let next = list; next > 0 && !this.#taken.has(next); next = this.#page(next).readUInt32BE(0)) {
      this.#taken.add(next);
      for (const number of this.#freeIn(next)) this.#taken.add(number);
    }
  }

  #freeIn(list: number): number[] {
    const page = this.#page(list);
    const count = Math.min(page.readUInt32BE(4), this.#size / 4 - 2);
    return Array.from({ length: count }, (_, i) => page.readUInt32BE(8 + 4 * i));
  }

  /** The first page knows where such lists begin. Without it they are known by what they are. */
  #listsFree(number: number): boolean {
    const free = this.#freeIn(number);
    return free.length > 0 && free.every((one) => one > 0 && one <= this.#count);
  }

  get #numbers(): number[] {
    return Array.from({ length: this.#count }, (_, index) => index + 1);
  }

  get #count(): number {
    return Math.ceil(this.#file.length / this.#size);
  }

  /** One that the file no longer has is empty. */
  #page(number: number): Buffer {
    const page = this.#file.subarray((number - 1) * this.#size, number * this.#size);
    return page.length === this.#size ? page : Buffer.concat([page], this.#size);
  }

  /**
   * What the tree of a table or of an index holds, in its order, as far as a way leads there and `isOurs` knows the rows
   * of a page: a disk may have put one in another's place. No tree has the root 0.
   */
  tree(root: number, kind: 'table' | 'index', isOurs = (_: StoredRow[]): boolean => true): Tree {
    const kinds = kind === 'table' ? [TABLE_INNER, TABLE_LEAF] : [INDEX_INNER, INDEX_LEAF];
    const rows: StoredRow[] = [];
    let isWhole = true;
    const pending = [root];
    const seen = new Set([0]);
    for (let number = pending.pop(); number !== undefined; number = pending.pop()) {
      const cuts = this.#cut.length;
      this.#followed = [];
      const found = seen.has(number) || this.#taken.has(number) ? null : this.#read(number, kinds);
      seen.add(number);
      if (!found || !isOurs(found.rows)) {
        // The table that it belongs to reads it again.
        for (const page of this.#followed) this.#taken.delete(page);
        this.#cut.length = cuts;
        isWhole = false;
        continue;
      }
      this.#taken.add(number);
      for (const row of found.rows) rows.push(row);
      for (const child of found.children) pending.push(child);
      isWhole &&= found.isWhole;
    }
    const isTwice = new Set(rows.map(({ at }) => at)).size < rows.length; // one page lies over another
    return { rows: rows.sort((one, other) => one.at - other.at), isWhole: isWhole && !isTwice };
  }

  /**
   * When all trees are read: the rows that none led to, and what is left of texts whose row is gone. `strays` counts the
   * pages that say nothing of what they held, `ruins` the rows of which nothing is left.
   */
  leftovers(): { rows: StoredRow[]; texts: string[]; strays: number; ruins: number } {
    const kindOf = (number: number) => this.#page(number)[startOf(number)] ?? 0;
    const loose = this.#numbers.filter((number) => !this.#taken.has(number));
    const rows = loose.flatMap((number) =>
      kindOf(number) === TABLE_LEAF ? (this.#read(number, KINDS)?.rows ?? []) : [],
    );
    const findStrays = () =>
      loose.filter((number) => !this.#taken.has(number) && !KINDS.includes(kindOf(number)));
    const strays = findStrays();
    for (const number of strays) rows.push(...this.#search(number));
    this.#scraps = this.#join(findStrays());
    this.#room = Number.POSITIVE_INFINITY; // they had theirs
    const cut = this.#cut.flatMap(({ page, at }) => this.#row(page, at, true) ?? []);
    pushAll(rows, cut);
    const texts = [...this.#scraps.values()].map((scrap) => textIn(this.#text(scrap), this.#encoding));
    return { rows, texts, strays: strays.length, ruins: this.#cut.length - cut.length };
  }

  #join(numbers: number[]): Map<number, number[]> {
    const next = new Map(numbers.map((number) => [number, this.#page(number).readUInt32BE(0)]));
    const later = new Set(next.values());
    const scraps = numbers
      .filter((number) => !later.has(number))
      .map((first) => {
        const scrap = new Set<number>();
        for (let at = first; next.has(at) && !scrap.has(at); at = next.get(at) ?? 0) scrap.add(at);
        return [first, [...scrap]] as [number, number[]];
      });
    return new Map(scraps);
  }

  /** Null for a page of another kind. */
  #read(number: number, kinds: number[]): { rows: StoredRow[]; children: number[]; isWhole: boolean } | null {
    const page = this.#page(number);
    const start = startOf(number);
    const kind = page[start] ?? 0;
    const isInner = kind === INDEX_INNER || kind === TABLE_INNER;
    if (!kinds.includes(kind)) return null;
    this.#room = MOST_ROOM * this.#size;
    const rows: StoredRow[] = [];
    const children = isInner ? [page.readUInt32BE(start + 8)] : [];
    let isWhole = true;
    const first = start + (isInner ? 12 : 8);
    const count = Math.min(page.readUInt16BE(start + 3), (this.#size - first) / 2);
    for (let i = 0; i < count; i++) {
      const at = page.readUInt16BE(first + 2 * i);
      if (isInner && at <= this.#size - 4) children.push(page.readUInt32BE(at));
      if (kind === TABLE_INNER) continue;
      const row = this.#row(page, isInner ? at + 4 : at, kind === TABLE_LEAF);
      if (row) rows.push(row);
      else isWhole = false;
      if (!row && kind === TABLE_LEAF && this.#room > 0) this.#cut.push({ page, at });
    }
    const there = children.filter((child) => child > 0 && child <= this.#count);
    return { rows, children: there, isWhole: isWhole && there.length === children.length };
  }

  #search(number: number): StoredRow[] {
    const page = this.#page(number);
    this.#room = MOST_ROOM * this.#size;
    const rows: StoredRow[] = [];
    for (let at = 0; at < this.#usable; at++) {
      // A text that fits into no page would be begun at every letter.
      const row = page[at] ? this.#row(page, at, true) : null;
      if (row && row.values.length > 1) rows.push(row);
    }
    return rows;
  }

  /** Null where none begins. */
  #row(page: Buffer, start: number, isTable: boolean): StoredRow | null {
    const [length, afterLength] = numberAt(page, start);
    const [at, begin] = isTable ? numberAt(page, afterLength) : [0, afterLength];
    const [headLength, firstKind] = numberAt(page, begin);
    const headEnd = begin + headLength;
    if (headLength < 2 || headLength > length || headEnd > this.#usable) return null;
    const kinds: number[] = [];
    let total = headLength;
    for (let next = firstKind; next < headEnd; ) {
      const [kind, behind] = numberAt(page, next);
      kinds.push(kind);
      total += sizeOf(kind);
      next = behind;
    }
    if (total !== length) return null;
    const content = this.#content(page, begin, length, isTable);
    if (!content) return null;
    const values: Value[] = [];
    let next = headLength;
    for (const kind of kinds) {
      if (next > content.length) break; // what was behind the cut
      values.push(valueIn(content.subarray(next, next + sizeOf(kind)), kind, this.#encoding));
      next += sizeOf(kind);
    }
    return { at: isTable ? at : Number(values.at(-1)), values };
  }

  /** What doesn't fit into a page goes on in others. */
  #content(page: Buffer, begin: number, length: number, isTable: boolean): Buffer | null {
    const least = Math.floor(((this.#usable - 12) * 32) / 255) - 23;
    const most = isTable ? this.#usable - 35 : Math.floor(((this.#usable - 12) * 64) / 255) - 23;
    const wanted = least + ((length - least) % (this.#usable - 4));
    const here = length <= most ? length : wanted <= most ? wanted : least;
    const end = begin + here;
    this.#room -= here;
    if (this.#room < 0) return null;
    if (here === length) return page.subarray(begin, end);
    if (end > this.#size - 4) return null;
    const count = Math.ceil((length - here) / (this.#usable - 4));
    const first = page.readUInt32BE(end);
    const rest = this.#scraps ? this.#mend(this.#scraps, first, count) : this.#follow(first, count);
    if (!rest) return null;
    const content = Buffer.concat([page.subarray(begin, end), rest]);
    return rest.length < count * (this.#usable - 4) ? content : content.subarray(0, length);
  }

  #text = (numbers: number[]): Buffer =>
    Buffer.concat(numbers.map((number) => this.#page(number).subarray(4, this.#usable)));

  #follow(first: number, count: number): Buffer | null {
    const found: number[] = [];
    let next = first;
    const isFree = (page: number) => page > 0 && page <= this.#count && !this.#taken.has(page);
    while (found.length < count && isFree(next) && this.#steps++ < MOST_ROUNDS * this.#count) {
      this.#taken.add(next);
      found.push(next);
      next = this.#page(next).readUInt32BE(0);
    }
    if (found.length === count && next === 0) {
      this.#followed.push(...found);
      return this.#text(found);
    }
    // It goes on in a text that is longer.
    for (const number of found) this.#taken.delete(number);
    return null;
  }

  /**
   * The lost page said where the text goes on: what is exactly as long as the rest, and most likely behind it, is that.
   * A page that is lost leaves a gap; where there is none, the place is marked by one.
   */
  #mend(scraps: Map<number, number[]>, first: number, count: number): Buffer {
    const start = (scraps.get(first) ?? []).slice(0, count);
    scraps.delete(first);
    const fitting = [...scraps].filter(([, scrap]) => scrap.length === count - start.length);
    const last = start.at(-1);
    const next = (last ?? first) + 1;
    const [head, rest] =
      fitting.find(([number]) => number === next) ?? (fitting.length === 1 ? fitting : [])[0] ?? [];
    const text = this.#text([...start, ...(rest ?? [])]);
    if (start.length === count) return text;
    if (!head) return Buffer.concat([text, ZEROS]);
    scraps.delete(head);
    const hasGap = last !== undefined && this.#page(last).readUInt32BE(0) === 0;
    return hasGap
      ? text
      : text.fill(0, start.length * (this.#usable - 4), start.length * (this.#usable - 4) + ZEROS.length);
  }
}

const SIZES = [512, 1024, 2048, 4096, 8192, 16384, 32768, 65536];

/** How long its pages are as its first one says; that may be lost, or come from another database. */
export const saidPageSize = (file: Buffer): number => {
  const size = file.toString('latin1', 0, 15) === 'SQLite format 3' ? file.readUInt16BE(16) : 0;
  return size === 1 ? 65536 : size;
};

/** The size at which most pages begin. */
export function likeliestPageSize(file: Buffer): number {
  const said = saidPageSize(file);
  let [likeliest, most] = [SIZES.includes(said) ? said : 8192, 0];
  for (const size of [likeliest, ...SIZES]) {
    let count = 0;
    for (let at = size; at < file.length; at += size)
      if (KINDS.includes(file[at] ?? 0) && isPage(file.subarray(at, at + size), size)) count++;
    if (count > most) [likeliest, most] = [size, count];
  }
  return likeliest;
}

/** Whether something lies where its head says: in its end, behind the list of the places. */
function isPage(page: Buffer, size: number): boolean {
  const kind = page[0];
  if (page.length < size) return false;
  const begin = page.readUInt16BE(5) || 65536;
  const places = kind === INDEX_INNER || kind === TABLE_INNER ? 12 : 8;
  const end = places + 2 * page.readUInt16BE(3);
  if (end > begin || begin > size) return false;
  for (let at = places; at < end; at += 2) {
    const place = page.readUInt16BE(at);
    if (place < begin || place >= size) return false;
  }
  return true;
}

/** Stands where a piece of a text is lost. Its reader knows it by the zeros: see gaps.ts. */
const ZEROS = Buffer.alloc(16);

/** The first page begins with what is to be known of the whole file. */
const startOf = (page: number): number => (page === 1 ? 100 : 0);

/** A number of up to nine bytes, and where it ends. */
function numberAt(page: Buffer, start: number): [value: number, end: number] {
  let value = 0;
  for (let at = start; at < start + 8; at++) {
    const byte = page[at] ?? 0;
    value = value * 128 + (byte & 127);
    if (byte < 128) return [value, at + 1];
  }
  return [value * 256 + (page[start + 8] ?? 0), start + 9];
}

const sizeOf = (kind: number): number =>
  kind >= 12 ? Math.floor((kind - 12) / 2) : ([0, 1, 2, 3, 4, 6, 8, 8][kind] ?? 0);

function valueIn(bytes: Buffer, kind: number, encoding: number): Value {
  if (kind >= 12) return kind % 2 ? textIn(bytes, encoding) : Uint8Array.from(bytes);
  if (kind === 7) return bytes.length === 8 ? bytes.readDoubleBE(0) : null;
  if (kind === 6) return bytes.length === 8 ? Number(bytes.readBigInt64BE(0)) : null;
  if (kind === 0) return null;
  return kind < 7 ? (bytes.length ? bytes.readIntBE(0, bytes.length) : null) : kind - 8;
}

/** Other programs may keep texts in one of two forms of UTF-16. */
function textIn(bytes: Buffer, encoding: number): string {
  if (encoding !== 2 && encoding !== 3) {
    const text = bytes.toString('utf8');
    if (!text.includes('\ufffd')) return text;
    // An author's text may hold this character too, from a file that was read as what it isn't.
    const parts = bytes.toString('latin1').split('\xef\xbf\xbd');
    return parts
      .map((part) => Buffer.from(part, 'latin1').toString('utf8').replaceAll('\ufffd', NO_TEXT))
      .join('\ufffd');
  }
  const whole = bytes.subarray(0, bytes.length & ~1);
  return (encoding === 2 ? whole : Buffer.from(whole).swap16()).toString('utf16le');
}
