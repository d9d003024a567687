import type { Database } from '../engine';
import { TAG_ENTITY_TABLES } from '../tags/rules';
import { TABLES } from './tables';

/** Optional references: columns that may be empty or have the id of another record, and the table of that record. */
export const OPTIONAL_REFERENCES: Readonly<Record<string, string>> = {
  portrait_media_id: 'media_assets',
  image_media_id: 'media_assets',
  home_location_id: 'locations',
  primary_location_id: 'locations',
  first_appearance_doc_id: 'documents',
  last_appearance_doc_id: 'documents',
  chapter_pov_character_id: 'characters',
};

/** Columns with the id of another record, and that record's table, which is the same wherever the column occurs. */
export const REFERENCES: Readonly<Record<string, string>> = {
  ...OPTIONAL_REFERENCES,
  project_id: 'projects',
  parent_id: 'documents',
  manuscript_id: 'documents',
  document_id: 'documents',
  author_id: 'authors',
  reference_id: 'reference_entries',
  tag_id: 'tags',
  parent_location_id: 'locations',
};

/** Columns that say where a record belongs. `references` lacks them: salvaging recreates missing projects and books. */
const PARENT_COLUMNS = ['project_id', 'parent_id'];

/** Tables that may refer to deleted records, because the records can be restored. */
export const HISTORY = ['document_revisions', 'activity_events'];

const references = Object.entries(TABLES)
  .filter(([table]) => !HISTORY.includes(table))
  .flatMap(([table, columns]) =>
    Object.entries(columns).flatMap(([column, definition]) => {
      const target = PARENT_COLUMNS.includes(column) ? undefined : REFERENCES[column];
      return target ? { table, column, target, isNeeded: definition.includes('NOT NULL') } : [];
    }),
  );

export const imageColumns = references.filter(({ target }) => target === 'media_assets');

/** An SQL condition for rows whose column refers to a missing record. */
export const isDangling = (column: string, target: string): string =>
  `${column} <> '' AND ${column} NOT IN (SELECT id FROM ${target})`;

/** Clears references to missing records. Deleting a book or chapter leaves such references behind. */
export function clearDanglingReferences(db: Database, among = references): void {
  for (const { table, column, target, isNeeded } of among)
    if (!isNeeded) db.run(`UPDATE ${table} SET ${column} = NULL WHERE ${isDangling(column, target)}`);
}

/** Clears references to missing records, and deletes rows that can't exist without them. */
export function deleteDanglingRows(db: Database): void {
  clearDanglingReferences(db);
  for (const { table, column, target, isNeeded } of references)
    if (isNeeded) db.run(`DELETE FROM ${table} WHERE ${isDangling(column, target)}`);
  for (const [kind, target] of Object.entries(TAG_ENTITY_TABLES))
    for (const [table, end] of TYPED_REFERENCES)
      db.run(`DELETE FROM ${table} WHERE ${end}_type = '${kind}' AND ${isDangling(`${end}_id`, target)}`);
}

/** References to records of various types: a second column has the type. */
const TYPED_REFERENCES = [
  ['tag_assignments', 'entity'],
  ['links', 'source'],
  ['links', 'target'],
];
