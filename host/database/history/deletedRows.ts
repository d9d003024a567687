import type { TagEntityType } from '../../../shared/records/tags';
import type { Database, Row, Value } from '../engine';
import { isDangling, OPTIONAL_REFERENCES, REFERENCES } from '../schema/references';
import { TAG_ENTITY_TABLES } from '../tags/rules';

const ITEMS = 'SELECT id FROM items WHERE manuscript_id = :id';
const isOwned = (type: string, id: string) =>
  `(${type} = 'document' AND ${id} = :id) OR (${type} = 'item' AND ${id} IN (${ITEMS}))`;

/** The rows that are deleted together with a document. Items of a book come first, because other rows refer to them. */
const ROWS_OF_DOCUMENT = {
  items: 'manuscript_id = :id',
  document_comments: 'document_id = :id',
  reference_books: 'manuscript_id = :id',
  tag_assignments: isOwned('entity_type', 'entity_id'),
  links: `${isOwned('source_type', 'source_id')} OR ${isOwned('target_type', 'target_id')}`,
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

/**
 * Restores rows, except those that refer to a missing record. A link, or the comment on an image, is then restored
 * together with that record.
 */
export function restoreRows(db: Database, deleted: DeletedRows): void {
  for (const table of TABLES) {
    const columns = db.rows(`PRAGMA table_info(${table})`).map(({ name }) => String(name));
    for (const row of deleted[table] ?? []) {
      const missing = requiredRecordsOf(row).find(([kind, id]) => !exists(db, kind, id));
      if (missing) {
        if (table === 'links' || table === 'document_comments') postpone(db, table, row, missing[1]);
        continue;
      }
      const known = columns.filter((column) => column in row);
      db.run(
        `INSERT OR IGNORE INTO ${table} (${known.join(', ')}) VALUES (${known.map((name) => `:${name}`).join(', ')})`,
        Object.fromEntries(known.map((name) => [`:${name}`, row[name] ?? null])),
      );
    }
  }
  // An item that refers to a deleted image couldn't be saved. It gets the image back when that is restored.
  const isImageGone = isDangling('image_media_id', 'media_assets');
  for (const item of db.rows(`SELECT id, image_media_id AS image FROM items WHERE ${isImageGone}`))
    db.run(
      `UPDATE activity_events SET restore_payload = json_set(restore_payload, '$.image.records.items[#]', :item)
       WHERE document_id = :image AND kind = 'deleted' AND restored_at IS NULL AND json_valid(restore_payload)`,
      { ':item': item.id ?? null, ':image': item.image ?? null },
    );
  db.run(`UPDATE items SET image_media_id = NULL WHERE ${isImageGone}`);
}

/** Stores a row in the log entry of the deletion that took the missing record: a document, or an item with its book. */
const postpone = (db: Database, table: Table, row: Row, missingId: Stored): void =>
  db.run(
    `UPDATE activity_events SET restore_payload = json_set(restore_payload, '$.rows.${table}[#]', json(:row))
     WHERE kind = 'deleted' AND restored_at IS NULL AND json_valid(restore_payload) AND (
       document_id = :id
       OR :id IN (SELECT value ->> 'id' FROM json_each(restore_payload, '$.rows.items')))`,
    { ':row': JSON.stringify(row), ':id': missingId ?? null },
  );

type Stored = Value | undefined;
type RecordKey = [table: string | undefined, id: Stored];

/** The records that a row refers to, and can't exist without. */
const requiredRecordsOf = (row: Row): RecordKey[] =>
  Object.entries(row).flatMap(([column, id]): RecordKey[] => {
    if (!column.endsWith('_id') || column in OPTIONAL_REFERENCES) return [];
    const kind = row[column.replace(/id$/, 'type')] as TagEntityType;
    return [[REFERENCES[column] ?? TAG_ENTITY_TABLES[kind], id]];
  });

const exists = (db: Database, table: string | undefined, id: Stored): boolean =>
  !!table && db.first(`SELECT 1 FROM ${table} WHERE id = :id`, { ':id': id ?? null }) !== null;
