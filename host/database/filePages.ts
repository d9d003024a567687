import type { Value } from './engine';

/** A row, or an entry of an index, by the number that both share. */
export interface StoredRow {
  at: number;
  values: Value[];
}

const [INDEX_INNER, TABLE_INNER, INDEX_LEAF, TABLE_LEAF] = [2, 5, 10, 13];
const KINDS = [INDEX_INNER, TABLE_INNER, INDEX_LEAF, TABLE_LEAF];

/**
 * A database file as SQLite lays it out. SQLite itself gives a table up at the first page that it can't read: here each
 * page speaks for itself, also when no way leads to it any more. Nothing in the file can make it run on.
 */
export class FilePages {
  readonly #file: Buffer;
  readonly #size: number;
  /** Of each page; what is behind belongs to others. */
  readonly #usable: number;
  /** What belongs to something that was read, or to nothing any more. */
  readonly #taken = new Set<number>();

  constructor(file: Buffer) {
    const hasStart = file.toString('latin1', 0, 15) === 'SQLite format 3';
    // Without it the second page tells: one of the two usual sizes has one there.
    const size = hasStart ? file.readUInt16BE(16) : KINDS.includes(file[4096] ?? 0) ? 4096 : 8192;
    this.#size = size === 1 ? 65536 : Math.max(size, 512);
    this.#usable = this.#size - (hasStart ? (file[20] ?? 0) : 0);
    this.#file = file;
    // Deleted texts lie there, as they were.
    const free = hasStart ? file.readUInt32BE(32) : 0;
    for (let next = free; next > 0 && !this.#taken.has(next); ) {
      const page = this.#page(next);
      this.#taken.add(next);
      const count = Math.min(page.readUInt32BE(4), this.#size / 4 - 2);
      for (let i = 0; i < count; i++) this.#taken.add(page.readUInt32BE(8 + 4 * i));
      next = page.readUInt32BE(0);
    }
  }

  get #count(): number {
    return Math.ceil(this.#file.length / this.#size);
  }

  /** One that the file no longer has is empty. */
  #page(number: number): Buffer {
    const page = this.#file.subarray((number - 1) * this.#size, number * this.#size);
    return page.length === this.#size ? page : Buffer.concat([page], this.#size);
  }

  /** What a tree of rows or of an index holds, in its order, as far as a way leads there and `fits` knows the rows. No tree has the root 0. */
  tree(root: number, fits = (_: Value[]): boolean => true): { rows: StoredRow[]; isWhole: boolean } {
    const rows: StoredRow[] = [];
    let isWhole = true;
    const pending = [root];
    for (let number = pending.pop(); number !== undefined; number = pending.pop()) {
      const found = number === 0 || this.#taken.has(number) ? null : this.#read(number);
      if (!found?.rows.every(({ values }) => fits(values))) {
        isWhole = false;
        continue;
      }
      this.#taken.add(number);
      for (const row of found.rows) rows.push(row);
      for (const child of found.children) pending.push(child);
      isWhole &&= found.isWhole;
    }
    return { rows: rows.sort((one, other) => one.at - other.at), isWhole };
  }

  /**
   * The rows on pages that no tree led to, and what looks like one on a page that has lost its beginning. `strays` counts
   * the pages that say nothing of what they held.
   */
  looseRows(): { rows: StoredRow[]; strays: number } {
    const numbers = Array.from({ length: this.#count }, (_, index) => index + 1);
    const loose = numbers.filter((number) => !this.#taken.has(number));
    const kindOf = (number: number) => this.#page(number)[startOf(number)] ?? 0;
    const rows = loose.flatMap((number) =>
      kindOf(number) === TABLE_LEAF ? (this.#read(number)?.rows ?? []) : [],
    );
    const strays = loose.filter((number) => !this.#taken.has(number) && !KINDS.includes(kindOf(number)));
    for (const number of strays) rows.push(...this.#search(number));
    return { rows, strays: strays.length };
  }

  /** Null for a page of another kind. */
  #read(number: number): { rows: StoredRow[]; children: number[]; isWhole: boolean } | null {
    const page = this.#page(number);
    const start = startOf(number);
    const kind = page[start] ?? 0;
    const isInner = kind === INDEX_INNER || kind === TABLE_INNER;
    if (!KINDS.includes(kind)) return null;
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
    }
    const there = children.filter((child) => child > 0 && child <= this.#count);
    return { rows, children: there, isWhole: isWhole && there.length === children.length };
  }

  #search(number: number): StoredRow[] {
    const page = this.#page(number);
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
    let next = headLength;
    const values = kinds.map((kind) => {
      next += sizeOf(kind);
      return valueIn(content.subarray(next - sizeOf(kind), next), kind);
    });
    return { at: isTable ? at : Number(values.at(-1)), values };
  }

  /** What doesn't fit into a page goes on in others. Of those that are lost it has zeros. */
  #content(page: Buffer, begin: number, length: number, isTable: boolean): Buffer {
    const least = Math.floor(((this.#usable - 12) * 32) / 255) - 23;
    const most = isTable ? this.#usable - 35 : Math.floor(((this.#usable - 12) * 64) / 255) - 23;
    const wanted = least + ((length - least) % (this.#usable - 4));
    const here = length <= most ? length : wanted <= most ? wanted : least;
    if (here === length) return page.subarray(begin, begin + length);
    const content = Buffer.alloc(Math.min(length, this.#file.length));
    page.copy(content, 0, begin, begin + here);
    let next = page.readUInt32BE(Math.min(begin + here, this.#size - 4));
    for (let filled = here; filled < content.length; filled += this.#usable - 4) {
      if (next === 0 || next > this.#count || this.#taken.has(next)) break;
      this.#taken.add(next);
      const more = this.#page(next);
      more.copy(content, filled, 4, this.#usable);
      next = more.readUInt32BE(0);
    }
    return content;
  }
}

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

function valueIn(bytes: Buffer, kind: number): Value {
  if (kind >= 12) return kind % 2 ? bytes.toString('utf8') : Uint8Array.from(bytes);
  if (kind === 7) return bytes.length === 8 ? bytes.readDoubleBE(0) : null;
  if (kind === 6) return bytes.length === 8 ? Number(bytes.readBigInt64BE(0)) : null;
  if (kind === 0) return null;
  return bytes.length ? bytes.readIntBE(0, bytes.length) : kind - 8;
}
