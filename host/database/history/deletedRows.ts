import type { Database, Row, Value } from '../engine';
import { TAG_ENTITY_TABLES } from '../tags/rules';

const ITEMS = 'SELECT id FROM items WHERE manuscript_id = :id';
const isLost = (type: string, id: string) =>
  `(${type} = 'document' AND ${id} = :id) OR (${type} = 'item' AND ${id} IN (${ITEMS}))`;

/** What goes with a document, the items of a book before what hangs on them. */
const ROWS_OF_DOCUMENT = {
  items: 'manuscript_id = :id',
  document_comments: 'document_id = :id',
  reference_books: 'manuscript_id = :id',
  tag_assignments: isLost('entity_type', 'entity_id'),
  links: `${isLost('source_type', 'source_id')} OR ${isLost('target_type', 'target_id')}`,
};
type Table = keyof typeof ROWS_OF_DOCUMENT;
const TABLES = Object.keys(ROWS_OF_DOCUMENT) as Table[];

export type DeletedRows = Partial<Record<Table, Row[]>>;

export const readRowsOf = (db: Database, documentId: string): DeletedRows =>
  Object.fromEntries(
    TABLES.map((table) => [
      table,
      db.rows(`SELECT * FROM ${table} WHERE ${ROWS_OF_DOCUMENT[table]}`, { ':id': documentId }),
    ]),
  );

export function deleteRowsOf(db: Database, documentId: string): void {
  for (const table of TABLES.toReversed())
    db.run(`DELETE FROM ${table} WHERE ${ROWS_OF_DOCUMENT[table]}`, { ':id': documentId });
}

/** Writes back what still has its other end. A link to another deleted document waits for that one. */
export function restoreRows(db: Database, deleted: DeletedRows): void {
  for (const table of TABLES) {
    const columns = db.rows(`PRAGMA table_info(${table})`).map(({ name }) => String(name));
    for (const row of deleted[table] ?? []) {
      const missing = ENDS[table](row).find(([kind, id]) => !exists(db, kind, id));
      if (missing) {
        if (table === 'links') handOver(db, row, missing[1]);
        continue;
      }
      const known = columns.filter((column) => column in row);
      db.run(
        `INSERT OR IGNORE INTO ${table} (${known.join(', ')}) VALUES (${known.map((name) => `:${name}`).join(', ')})`,
        Object.fromEntries(known.map((name) => [`:${name}`, row[name] ?? null])),
      );
    }
  }
  // No picture is better than one that is gone: an item with that can't be saved.
  db.run('UPDATE items SET image_media_id = NULL WHERE image_media_id NOT IN (SELECT id FROM media_assets)');
}

/** Gives a link to the entry that brings its missing end back: a document, or an item with its book. */
const handOver = (db: Database, link: Row, missingId: Stored): void =>
  db.run(
    `UPDATE activity_events SET restore_payload = json_set(restore_payload, '$.rows.links[#]', json(:link))
     WHERE kind = 'deleted' AND restored_at IS NULL AND json_valid(restore_payload) AND (
       document_id = :id
       OR :id IN (SELECT value ->> 'id' FROM json_each(restore_payload, '$.rows.items')))`,
    { ':link': JSON.stringify(link), ':id': missingId ?? null },
  );

type Stored = Value | undefined;
type End = [table: string | undefined, id: Stored];

const tableOf = (type: Stored) => TAG_ENTITY_TABLES[type as keyof typeof TAG_ENTITY_TABLES];

const ENDS: Record<Table, (row: Row) => End[]> = {
  items: () => [],
  document_comments: () => [],
  reference_books: (row) => [['reference_entries', row.reference_id]],
  tag_assignments: (row) => [
    ['tags', row.tag_id],
    [tableOf(row.entity_type), row.entity_id],
  ],
  links: (row) => [
    [tableOf(row.source_type), row.source_id],
    [tableOf(row.target_type), row.target_id],
  ],
};

const exists = (db: Database, table: string | undefined, id: Stored): boolean =>
  !!table && db.first(`SELECT 1 FROM ${table} WHERE id = :id`, { ':id': id ?? null }) !== null;
