import type { Database } from '../engine';
import { TAG_ENTITY_TABLES } from '../tags/rules';
import { TABLES } from './tables';

/** What a record can go without, by the column that names it, and the table of that. */
export const OPTIONAL_REFERENCES: Readonly<Record<string, string>> = {
  portrait_media_id: 'media_assets',
  image_media_id: 'media_assets',
  home_location_id: 'locations',
  primary_location_id: 'locations',
  first_appearance_doc_id: 'documents',
  last_appearance_doc_id: 'documents',
  chapter_pov_character_id: 'characters',
};

/** What refers to what: every column that names another record, in whatever table it stands. */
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

/** Where a document or a record of its project has its place. */
const PLACES = ['project_id', 'parent_id'];

/** They name what is gone, for the day when it comes back. */
export const HISTORY = ['document_revisions', 'activity_events'];

const references = Object.entries(TABLES)
  .filter(([table]) => !HISTORY.includes(table))
  .flatMap(([table, columns]) =>
    Object.entries(columns).flatMap(([column, definition]) => {
      const target = PLACES.includes(column) ? undefined : REFERENCES[column];
      return target ? { table, column, target, isNeeded: definition.includes('NOT NULL') } : [];
    }),
  );

export const imageColumns = references.filter(({ target }) => target === 'media_assets');

/** For a condition: the column names a record that is not there. */
export const isLost = (column: string, target: string): string =>
  `${column} <> '' AND ${column} NOT IN (SELECT id FROM ${target})`;

/** Deleted books, chapters and events leave their ids behind in records that outlive them. A deleted picture never does. */
export function forgetLostReferences(db: Database, among = references): void {
  for (const { table, column, target, isNeeded } of among)
    if (!isNeeded) db.run(`UPDATE ${table} SET ${column} = NULL WHERE ${isLost(column, target)}`);
}

/** Takes out whatever names a record that is gone, with all that is nothing without it. */
export function tieLooseEnds(db: Database): void {
  forgetLostReferences(db);
  for (const { table, column, target, isNeeded } of references)
    if (isNeeded) db.run(`DELETE FROM ${table} WHERE ${isLost(column, target)}`);
  for (const [kind, target] of Object.entries(TAG_ENTITY_TABLES))
    for (const [table, end] of ENDS)
      db.run(`DELETE FROM ${table} WHERE ${end}_type = '${kind}' AND ${isLost(`${end}_id`, target)}`);
}

/** Here a second column tells the kind of the record. */
const ENDS = [
  ['tag_assignments', 'entity'],
  ['links', 'source'],
  ['links', 'target'],
];
