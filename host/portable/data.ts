import type { Database } from '../database/engine';
import { excludedTables, fail, type PortableRow, spec } from './format';

/** The rows of all exported tables, by the table's name. */
export type PortableData = Record<string, PortableRow[]>;

const TAG_TABLES: Readonly<Record<string, string>> = {
  tags: 'normalized_name, id',
  tag_assignments: 'tag_id, entity_type, entity_id',
};

export function portableData(db: Database): PortableData {
  const tables = db
    .rows("SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\'")
    .map(({ name }) => String(name));
  const known = new Set([...spec.map(({ table }) => table), ...excludedTables, ...Object.keys(TAG_TABLES)]);
  if (!tables.every((name) => known.has(name)))
    fail('This workspace has content from an unsupported version.');
  if (tables.includes('tags') !== tables.includes('tag_assignments'))
    fail('Canonical Tags schema is incomplete.');
  const data: PortableData = {};
  for (const { table } of spec) data[table] = db.rows(`SELECT * FROM ${table} ORDER BY rowid`);
  for (const [table, order] of Object.entries(TAG_TABLES))
    data[table] = tables.includes(table) ? db.rows(`SELECT * FROM ${table} ORDER BY ${order}`) : [];
  return data;
}

export const rowsOf = (data: PortableData, table: string): PortableRow[] => data[table] ?? [];

/** Finds records by id. Share one instance: it builds an index of each table at the first search there. */
export class RecordIndex {
  readonly #data: PortableData;
  readonly #tables = new Map<string, Map<unknown, PortableRow>>();

  constructor(data: PortableData) {
    this.#data = data;
  }

  find(table: string, id: unknown): PortableRow | undefined {
    let records = this.#tables.get(table);
    if (!records) {
      records = new Map();
      for (const row of rowsOf(this.#data, table)) if (!records.has(row.id)) records.set(row.id, row);
      this.#tables.set(table, records);
    }
    return records.get(id);
  }

  /** The book that contains a document, or the document itself if it is a book. */
  bookOf(document: PortableRow | undefined): PortableRow | undefined {
    const seen = new Set<unknown>();
    let current = document;
    while (current && current.type !== 'manuscript' && !seen.has(current.id)) {
      seen.add(current.id);
      current = this.find('documents', current.parent_id);
    }
    return current?.type === 'manuscript' ? current : undefined;
  }
}
