import { randomUUID } from 'node:crypto';
import { say } from '../shell/language';
import type { Database, Row, Value } from './engine';

/** Zeros, or what a disk made up: close together they stand in no text of ours. With the tag that was cut off. */
export const GAP = /(?:<[^<>\0]*)?[\0\ufffd](?:.{0,20}?[\0\ufffd]){7,}/gs;
export const MARK = ' […] ';

export const MOMENTS = ['created_at', 'updated_at'];

/**
 * A block that was lost inside a long text leaves a gap that SQLite doesn't see: no text of ours holds the character 0.
 * Marks each, and answers the titles. Null when a document has lost more: for SQLite anything is a title and a date.
 */
export function markGaps(db: Database): string[] | null {
  const isZero = ['project_id', 'type', 'title', ...MOMENTS].map(
    (column) => `(${column} < char(1) AND ${column} <> '')`,
  );
  let damaged: Row[] = [];
  try {
    damaged = db.rows(`
      SELECT id, title, content, ${isZero.join(' OR ')} AS isHalf FROM documents
      WHERE isHalf OR octet_length(printf('%s', content)) < octet_length(content)`); // ends at the first 0, at once
  } catch {} // none of ours, as its reader will find
  if (damaged.some(({ isHalf }) => isHalf)) return null;
  return damaged.flatMap(({ id = null, title, content }) => {
    const marked = String(content).replace(GAP, MARK);
    if (marked === content) return [];
    const name = String(title).replaceAll('\0', '');
    db.run('UPDATE documents SET content = :marked, title = :name WHERE id = :id', {
      ':id': id,
      ':marked': marked,
      ':name': name,
    });
    return name;
  });
}

/** Also a part of a row may lie in the lost block. Half an id or half a date is none. */
export function readable(column: string, value: Value): Value {
  if (typeof value !== 'string' || !/[\0\ufffd]/.test(value)) return value;
  const rest = value.replace(GAP, MARK).replaceAll('\0', '');
  return /^id$|_id$|_at$|^type$/.test(column) || !rest || rest === MARK ? inPlaceOf(column) : rest;
}

/** For a value that is lost and has to be there. A chapter without its book comes into one that `rescue` makes. */
export function inPlaceOf(column: string): Value {
  if (MOMENTS.includes(column)) return new Date().toISOString();
  if (column === 'id') return randomUUID();
  if (column === 'title' || column === 'name') return say('Recovered');
  return { type: 'note', parent_id: 'lost' }[column] ?? null;
}
