import { randomUUID } from 'node:crypto';
import { say } from '../shell/language';
import type { MemoryDatabase, Value } from './engine';
import { HISTORY } from './schema/references';
import { TABLES } from './schema/tables';

/** Stands for each byte that is no text. None of ours holds it: see `MemoryDatabase`. */
export const NO_TEXT = '\0';
const MARK = ' […] ';

/** So much of it lies close together at least where a disk has lost a part. */
const LEAST = 16;
const CLOSE = 20;

/** Puts a mark in the place of each gap, and of the tag that was cut off. An expression would not outlive a large one. */
export function markGaps(text: string): string {
  let marked = '';
  let done = 0;
  for (let start = text.indexOf(NO_TEXT); start >= 0; ) {
    let [end, next, count] = [start, start, 0];
    for (; next >= 0 && next - end <= CLOSE; next = text.indexOf(NO_TEXT, end + 1)) {
      end = next;
      count++;
    }
    if (count >= LEAST) {
      marked += text.slice(done, start).replace(/<[^<>]*$/, '') + MARK;
      done = end + 1;
    }
    start = next;
  }
  return marked + text.slice(done);
}

export const MOMENTS = ['created_at', 'updated_at'];

/** Flash memory that was erased. No text and no number of ours is stored so. */
const ERASED = Buffer.alloc(64, 0xff);

/** Whether a block was lost that SQLite doesn't miss, since it lay inside a long text. */
export function hasGap(db: MemoryDatabase): boolean {
  if (db.withImage((image) => Buffer.from(image.buffer, image.byteOffset, image.length).includes(ERASED)))
    return true;
  const columns = db.rows(`
    SELECT tables.name AS "table", columns.name FROM sqlite_master AS tables, pragma_table_info(tables.name) AS columns
    WHERE tables.type = 'table'`);
  return Object.entries(TABLES).some(([table, definitions]) => {
    // `printf` ends at the first 0. What is shorter than a date is not alone in the lost block.
    const isCut = columns
      .filter((one) => one.table === table && definitions[String(one.name)]?.startsWith('TEXT'))
      .map(
        ({ name }) =>
          `octet_length(${name}) > 9 AND octet_length(printf('%s', ${name})) < octet_length(${name})`,
      );
    return (
      isCut.length > 0 &&
      !HISTORY.includes(table) &&
      db
        .rows(`SELECT * FROM ${table} WHERE ${isCut.join(' OR ')}`)
        .some((row) => Object.entries(row).some(([column, value]) => isLost(column, value)))
    );
  });
}

const isOurOwn = (column: string): boolean => /^id$|_id$|_at$|^type$/.test(column);

/** Half an id or half a date is none. An author may have pasted zero characters into an older version's text. */
export const isLost = (column: string, value: Value | undefined): boolean =>
  typeof value === 'string' && value.includes(NO_TEXT) && (isOurOwn(column) || markGaps(value) !== value);

/** Also a part of a row may lie in the lost block. */
export function readable(column: string, value: Value): Value {
  if (typeof value !== 'string' || !value.includes(NO_TEXT)) return value;
  const rest = markGaps(value).replaceAll(NO_TEXT, '');
  if (column === 'content') return rest;
  return isOurOwn(column) || !rest || rest === MARK ? inPlaceOf(column) : rest;
}

/** For a value that is lost and has to be there. A chapter without its book comes into one that `rescue` makes. */
export function inPlaceOf(column: string): Value {
  if (MOMENTS.includes(column)) return new Date().toISOString();
  if (column === 'id') return randomUUID();
  if (column === 'title' || column === 'name') return say('Recovered');
  return { type: 'note', parent_id: 'lost' }[column] ?? null;
}
