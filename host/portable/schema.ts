import type { Database, Value } from '../database/engine';
import type { PortableData } from './data';
import { fail, type PortableRow, spec } from './format';
import { DERIVED_COLUMNS } from './records';

interface Column {
  name: string;
  isText: boolean;
  isRequired: boolean;
  hasDefault: boolean;
}

/** The columns of each exported table, to check rows before they are inserted. */
export type PortableSchema = ReadonlyMap<string, ReadonlyMap<string, Column>>;

export const readSchema = (db: Database): PortableSchema =>
  new Map(
    spec.map(({ table }) => [
      table,
      new Map(
        db.rows(`PRAGMA table_info(${table})`).map((column) => [
          String(column.name),
          {
            name: String(column.name),
            isText: String(column.type).toUpperCase() === 'TEXT',
            isRequired: column.notnull === 1,
            hasDefault: column.dflt_value !== null,
          },
        ]),
      ),
    ]),
  );

/** Fails unless every row could be inserted, once an import has added the derived columns. */
export function requireFit(data: PortableData, schema: PortableSchema): void {
  for (const { table } of spec) {
    const columns = schema.get(table);
    if (!columns?.size) fail();
    const needed = [...columns.values()].filter(
      ({ name, isRequired, hasDefault }) => isRequired && !hasDefault && !DERIVED_COLUMNS.includes(name),
    );
    for (const row of data[table] ?? []) {
      const fits = Object.entries(row).every(([name, value]) => {
        const column = columns.get(name);
        return column !== undefined && holds(column, value);
      });
      if (!fits || !needed.every(({ name }) => name in row)) fail();
    }
  }
}

const holds = ({ isText, isRequired }: Column, value: Value): boolean =>
  value === null ? !isRequired : isText ? typeof value === 'string' : Number.isSafeInteger(value);

/** Fails if a row that is about to be inserted has an unknown column or lacks a required one. */
export function requireColumns(row: PortableRow, columns: ReadonlyMap<string, Column> = new Map()): void {
  if (!Object.keys(row).every((name) => columns.has(name)))
    fail('This backup contains unsupported content fields.');
  for (const { name, isRequired, hasDefault } of columns.values())
    if (isRequired && !hasDefault && !(name in row)) fail();
}
